/*
 * Holds what the command bar keeps between messages and derives the rest from it. Results aren't
 * stored in the model: resultsOf works them out from the browser state, or gives none while there
 * is no state yet.
 */
import { activeTab } from "@ferrune/interface/kit"
import { type BrowserState, type History, paletteModeOf } from "@ferrune/protocol"
import type { LayerModel } from "../layer/index.ts"
import type { PaletteResult } from "./result.ts"
import { type PaletteResults, paletteResults } from "./results.ts"

export type PaletteModel = {
  readonly history: History
  readonly query: string
  /** Whether the last edit added something, so that more may be added to it. */
  readonly completing: boolean
  /** Counted across all sections. */
  readonly highlighted: number
}

export const untouched: PaletteModel = { history: [], query: "", completing: false, highlighted: 0 }

/**
 * Only the CurrentTab mode starts with text, so that the address can be edited in place.
 */
export const openedWith = (state: BrowserState): string =>
  paletteModeOf(state) === "CurrentTab" ? (activeTab(state)?.url ?? "") : ""

const NOTHING: PaletteResults = { completion: null, sections: [] }

export const resultsOf = (model: LayerModel<PaletteModel>): PaletteResults =>
  model.browser === null ? NOTHING : paletteResults(model.browser, model)

/**
 * The index runs on across sections: after a first section of 2 items, index 3 is the second item
 * of the next. Past the end it gives undefined.
 */
export const resultAt = (model: LayerModel<PaletteModel>, index: number): PaletteResult | undefined =>
  resultsOf(model).sections.flatMap(({ items }) => items)[index]
