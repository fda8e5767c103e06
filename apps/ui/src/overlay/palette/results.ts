import type { BrowserState, History } from "@ferrune/protocol"
import { type Completion, inlineCompletion } from "./completion.ts"
import type { PaletteSection } from "./result.ts"
import { paletteSections } from "./sections.ts"

export type PaletteResults = {
  readonly completion: Completion | null
  readonly sections: ReadonlyArray<PaletteSection>
}

type PaletteQuery = {
  readonly query: string
  readonly history: History
  /** Whether the rest of an address may be added to the text; not right after something was deleted. */
  readonly completing: boolean
}

type Known = PaletteQuery & { readonly results: PaletteResults }

const known = new WeakMap<BrowserState, Known>()

/** Kept for each state, since drawing, keys and clicks all ask for the same results. */
export const paletteResults = (state: BrowserState, { query, history, completing }: PaletteQuery): PaletteResults => {
  const last = known.get(state)
  if (last?.query === query && last.history === history && last.completing === completing) return last.results
  const completion = completing ? inlineCompletion(history, state.tabs, query) : null
  const results = { completion, sections: paletteSections(state, history, query, completion) }
  known.set(state, { query, history, completing, results })
  return results
}
