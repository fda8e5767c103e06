/*
 * Draws the palette: a search field with the rest of its completion behind the typed text, and
 * below it the results by section. Results are worked out from the shown browser state and the
 * model on each render, while keys, pointer and typing go out as messages and change nothing here.
 * The keyboard stays in the field, so the highlighted row is marked by its id and not by focus.
 * While a mod's command is open, its pane takes the place of field and list.
 */
import { Dialog, glyphIcon } from "@ferrune/interface/kit"
import { memo, named, type Send } from "@ferrune/interface/runtime"
import { type BrowserState, paletteModeOf, privateOnScreen } from "@ferrune/protocol"
import type { LayerProps } from "../layer/index.ts"
import { keepFocus, onPointing, SearchField } from "../search/index.ts"
import type { Completion } from "./completion.ts"
import type { PaletteMessage } from "./message.ts"
import { commandIn, ModPane, NewTabMods } from "./mod-pane.tsx"
import type { PaletteModel } from "./model.ts"
import type { PaletteResult, PaletteSection } from "./result.ts"
import { resultRow } from "./result-row.tsx"
import { paletteResults } from "./results.ts"
import { FIELD, HIGHLIGHTED } from "./update.ts"

type Sending = Send<PaletteMessage>

/**
 * Ties the field to its list: the same id is given to SearchField and to the listbox.
 */
const LIST = "palette-results"
/**
 * Rows and field must build the id in the same way, or the field would point at a row that doesn't
 * exist.
 */
const idOf = (index: number) => `palette-result-${index}`

/** Lies behind the typed text, so that its rest shows without being part of the value. */
const echo = (query: string, { text }: Completion) => (
  <span class="echo" aria-hidden="true">
    <span style={{ visibility: "hidden" }}>{query}</span>
    <mark>{text.slice(query.length)}</mark>
  </span>
)

/**
 * Undefined means that the palette has no use for the key. Tab is among these while there is no
 * completion to accept.
 */
const messageOf = (key: string, field: HTMLInputElement, completes: boolean): PaletteMessage | undefined => {
  // Only at the end does ArrowRight accept: with "exam" typed, a caret at 4 takes the completion,
  // while one at 2 just moves on through the text.
  const isAtEnd = field.selectionStart === field.value.length
  if (completes && (key === "Tab" || (key === "ArrowRight" && isAtEnd))) return { _tag: "AcceptedCompletion" }
  if (key === "ArrowDown" || key === "ArrowUp") return { _tag: "PressedArrow", key }
  return key === "Enter" ? { _tag: "PressedEnter" } : undefined
}

type FieldProps = {
  readonly model: PaletteModel
  readonly shown: BrowserState
  /**
   * When not null, it both shows the echo and lets Tab or ArrowRight accept it.
   */
  readonly completion: Completion | null
  readonly send: Sending
}

const FieldRow = ({ model: { query, highlighted }, shown, completion, send }: FieldProps) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: the search field is the control
  <label class="palette-field">
    {glyphIcon("search")}
    {completion === null ? null : echo(query, completion)}
    <SearchField
      name={FIELD}
      label="Search or enter URL"
      placeholder={privateOnScreen(shown) ? "Search Privately or Enter URL…" : "Rechercher ou saisir une adresse…"}
      value={query}
      list={LIST}
      highlighted={idOf(highlighted)}
      typed={(value, inputType) => send({ _tag: "UpdatedQuery", value, inputType })}
      pressed={(key, field) => {
        // What is on offer is what the echo shows, so a key can't accept a completion that isn't
        // drawn.
        const message = messageOf(key, field, completion !== null)
        if (message !== undefined) send(message)
        // A busy browser closes the bar late: what is typed next must not be joined to what was sent.
        if (key === "Enter") field.select()
        // Tells the field whether the key was used here.
        return message !== undefined
      }}
    />
  </label>
)

type ListProps = {
  readonly sections: ReadonlyArray<PaletteSection>
  readonly shown: BrowserState
  readonly highlighted: number
  readonly send: Sending
}

type ResultProps = Pick<ListProps, "shown" | "send"> & {
  readonly result: PaletteResult
  readonly index: number
  /**
   * Passed in place of the highlighted index, so that a move from row 2 to row 3 changes this prop
   * for those two rows alone and the other memoised rows can stay as they are.
   */
  readonly chosen: boolean
}

// No button: its rules are dear to apply, and most keys bring new rows. The field has the keyboard.
const Result = memo("Result", ({ result, index, chosen, shown, send }: ResultProps) => {
  // A row without a detail gets an empty one, which is then left out below.
  const { icon, title, detail = "", hint } = resultRow(result, shown)
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      {...(chosen ? named(HIGHLIGHTED) : {})}
      id={idOf(index)}
      role="option"
      tabIndex={-1}
      class={chosen ? "result highlighted" : "result"}
      aria-selected={chosen}
      {...onPointing(() => !chosen && send({ _tag: "HoveredResult", index }))}
      onClick={() => send({ _tag: "ClickedResult", index })}
    >
      {icon}
      <span class="title" dir="auto">
        {title}
      </span>
      {detail === "" ? null : <span class="soft">{detail}</span>}
      {hint}
    </div>
  )
})

const ResultList = ({ sections, shown, highlighted, send }: ListProps) => {
  // Starts at 0 on each render and runs on across the sections. With sections of 3 and 2 items,
  // the second one starts at index 3, which is how the arrow keys count too. The rows must
  // therefore be made in the order in which they are shown.
  let count = 0
  const row = (result: PaletteResult, place: number) => {
    const index = count++
    // The key is the place within the section, the index is the place in the whole list. When the
    // first section grows from 3 to 4 items, the first row of the second keeps key 0 while its
    // index goes from 3 to 4.
    return <Result key={place} result={result} index={index} chosen={index === highlighted} shown={shown} send={send} />
  }
  return (
    // A press on a row leaves the caret in the field.
    <div id={LIST} class="results" role="listbox" aria-label="Results" tabIndex={-1} onMouseDown={keepFocus}>
      {sections.map(({ title, items }) => (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset has no place in a list of options
        <div key={title} role="group" aria-label={title}>
          <h3>{title}</h3>
          {items.map(row)}
        </div>
      ))}
    </div>
  )
}

export const PaletteView = ({ model, shown, open, send }: LayerProps<PaletteModel, PaletteMessage>) => {
  const { completion, sections } = paletteResults(shown, model)
  const asked = commandIn(shown)
  // Checked before the field is drawn, so what is in the query doesn't matter while a mod's
  // command is shown.
  if (asked !== null) {
    return (
      <Dialog label="Command Bar" class="palette" leaving={!open}>
        <ModPane shown={shown} asked={asked} open={open} close={() => send({ _tag: "ClickedClose" })} send={send} />
      </Dialog>
    )
  }
  // Once the palette is closing, the completion and the mods of the new tab are dropped, while
  // field and results stay for as long as it fades. The mods also need an empty query, so the
  // first typed character takes them away.
  return (
    <Dialog label="Command Bar" class="palette" leaving={!open}>
      <FieldRow model={model} shown={shown} completion={open ? completion : null} send={send} />
      {open && model.query === "" && paletteModeOf(shown) === "NewTab" ? <NewTabMods shown={shown} /> : null}
      {sections.length === 0 ? null : (
        <ResultList sections={sections} shown={shown} highlighted={model.highlighted} send={send} />
      )}
    </Dialog>
  )
}
