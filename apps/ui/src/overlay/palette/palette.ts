import { focusElement, selectElementText } from "@ferrune/interface/runtime"
import { paletteModeOf } from "@ferrune/protocol"
import { histories } from "../../bridge/index.ts"
import { defineLayer } from "../layer/index.ts"
import type { PaletteMessage } from "./message.ts"
import { openedWith, type PaletteModel, untouched } from "./model.ts"
import { PrepareSearch } from "./prepare-search.ts"
import { FIELD, followed, update } from "./update.ts"
import { PaletteView } from "./view.tsx"

/** The command bar: one field for addresses, searches, tabs and actions. */
export const Palette = defineLayer<PaletteModel, PaletteMessage>({
  name: "Palette",
  class: "palette-layer",
  shows: (state) => paletteModeOf(state) ?? null,
  exitMillis: 120,
  initial: untouched,
  opened: (state, { history }) => [
    { ...untouched, history, query: openedWith(state) },
    [focusElement(FIELD), selectElementText(FIELD), PrepareSearch({ state, history })],
  ],
  // The main process tells the history of a profile only once, and before it opens the command bar.
  remembers: (model) =>
    model.leaving === null && (model.browser === null || paletteModeOf(model.browser) === undefined)
      ? { ...untouched, history: model.history }
      : model,
  sources: [histories((history): PaletteMessage => ({ _tag: "ChangedHistory", history }))],
  followed,
  update,
  view: PaletteView,
})
