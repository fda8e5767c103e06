/*
 * Shows the keyboard shortcuts in an overlay with a search field. The query is the only state the
 * layer keeps: typing sends it to the update, and the view filters the sections again from it at
 * each draw. Whether the layer shows at all depends on the overlay in the browser's state, not on
 * the model.
 */
import {
  Dialog,
  glyphIcon,
  keyCaps,
  sheetCloseButton,
  shortcutKeys,
  systemWindowButtons,
  TextField,
} from "@ferrune/interface/kit"
import { focusElement } from "@ferrune/interface/runtime"
import { hasOverlay } from "@ferrune/protocol"
import { defineLayer, type LayerProps } from "../layer/index.ts"
import { filterShortcuts, type ShortcutSection } from "./sections.ts"

type ShortcutsModel = { readonly query: string }
type ShortcutsMessage = { readonly _tag: "UpdatedQuery"; readonly value: string }

/**
 * Shared by the text field and the focus command; if the two differed, opening would no longer put
 * the cursor in the search.
 */
const FIELD = "Shortcuts.field"

/**
 * Titles serve as keys, so they must be unique among the sections, and row titles within their
 * section.
 */
const sectionView = ({ title, rows }: ShortcutSection, mac: boolean) => (
  <section key={title} aria-label={title}>
    <h3>{title}</h3>
    <ul>
      {rows.map((row) => (
        <li key={row.title} class="result">
          {row.title}
          {keyCaps(shortcutKeys(row.keys, mac))}
        </li>
      ))}
    </ul>
  </section>
)

const view = ({ model: { query }, shown, open, send }: LayerProps<ShortcutsModel, ShortcutsMessage>) => {
  const sections = filterShortcuts(query)
  // The check for system window buttons decides here whether keys are written as on macOS.
  const mac = systemWindowButtons(shown)
  return (
    <Dialog label="Keyboard Shortcuts" class="palette shortcut-list" leaving={!open}>
      <div class="palette-field">
        {glyphIcon("search")}
        <TextField
          name={FIELD}
          class=""
          label="Search shortcuts"
          placeholder="Search keyboard shortcuts…"
          value={query}
          typed={(value) => send({ _tag: "UpdatedQuery", value })}
        />
        {sheetCloseButton(() => send({ _tag: "ClickedClose" }))}
      </div>
      <div class="results">
        {sections.length === 0 ? (
          <p class="note">No matching shortcuts. Try a different action name.</p>
        ) : (
          sections.map((section) => sectionView(section, mac))
        )}
      </div>
    </Dialog>
  )
}

export const Shortcuts = defineLayer<ShortcutsModel, ShortcutsMessage>({
  name: "Shortcuts",
  class: "palette-layer",
  shows: (state) => (hasOverlay(state, "Shortcuts") ? "shortcuts" : null),
  exitMillis: 120,
  initial: { query: "" },
  // Each opening starts with an empty query, so the last search doesn't come back, and returns the
  // focus command beside the new model.
  opened: () => [{ query: "" }, [focusElement(FIELD)]],
  // Reads the value without looking at the tag, which works while the layer has a single message
  // of its own. A second kind would need a case here.
  update: (model, { value }) => [{ ...model, query: value }],
  view,
})
