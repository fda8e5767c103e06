/*
 * Draws the choice of a search engine and, while Custom is chosen, the field and button for its
 * address. The drafted text lives in own.searchDraft and not here: each change is sent as a
 * message, and the text comes back through the props. templateState judges that text and so sets
 * both the button and the refusal.
 */
import { Button, glyphIcon, TextField } from "@ferrune/interface/kit"
import { SEARCH_ENGINES } from "@ferrune/protocol"
import { type SectionProps, SettingsRow } from "./rows.tsx"
import { searchTemplateDraft, templateState } from "./search-template.ts"

/**
 * Custom is added after the presets. chooseEngine in update.ts tests for this very name before it
 * looks for a preset.
 */
const OFFERED = [...SEARCH_ENGINES.map(({ name, label }) => ({ name, label })), { name: "Custom", label: "Custom…" }]

/** An open list closes on Escape without preventing its default, and the dialog would close with it. */
const keepEscape = (event: KeyboardEvent & { readonly currentTarget: Element }): void => {
  if (event.key === "Escape" && event.currentTarget.matches(":open")) event.stopPropagation()
}

const engineList = (current: string, { send }: SectionProps) => (
  <select
    class="choice"
    aria-label="Search engine"
    value={current}
    onKeyDown={keepEscape}
    onChange={(event) => send({ _tag: "ChangedSearchEngine", name: event.currentTarget.value })}
  >
    {OFFERED.map(({ name, label }) => (
      <option key={name} value={name} selected={name === current}>
        {label}
      </option>
    ))}
  </select>
)

const templateRow = ({ shown, own, send }: SectionProps) => {
  const text = searchTemplateDraft(shown, own.searchDraft)
  const state = templateState(shown, text)
  return (
    <div class="setting template">
      <div class="input cut">
        {glyphIcon("search")}
        <TextField
          class="typed"
          label="Custom search address"
          placeholder="https://search.example/?q=%s"
          value={text}
          typed={(value) => send({ _tag: "UpdatedSearchTemplate", value })}
          pressed={(key) => {
            // Enter sends the save whatever the state of the text, even while the button is
            // disabled; saveTemplate judges it again and sends no command for an empty or wrong
            // one.
            if (key !== "Enter") return false
            send({ _tag: "ClickedSaveSearchTemplate" })
            return true
          }}
        />
      </div>
      <Button primary disabled={state !== "Ready"} onClick={() => send({ _tag: "ClickedSaveSearchTemplate" })}>
        {state === "Saved" ? "Saved" : "Save"}
      </Button>
      <output class="refusal">
        {state === "Wrong" ? "Use an http or https address with %s where the search goes." : null}
      </output>
    </div>
  )
}

export const SearchRows = (props: SectionProps) => {
  // A draft that is not null, even "", shows Custom before it is in use. With Google in use,
  // picking Custom makes the draft "", so the list says Custom and the field appears while the
  // browser still has Google.
  const current = props.own.searchDraft === null ? props.shown.searchEngine._tag : "Custom"
  return (
    <>
      <SettingsRow label="Search engine" detail="Used in the address bar and command palette.">
        {engineList(current, props)}
      </SettingsRow>
      {current === "Custom" ? templateRow(props) : null}
    </>
  )
}
