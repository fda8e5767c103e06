import { tabLabel } from "@ferrune/interface/kit"
import { command } from "@ferrune/interface/runtime"
import type { BrowserState, History } from "@ferrune/protocol"
import { bareUrl, scoreEntry } from "../search/index.ts"
import { inlineCompletion } from "./completion.ts"
import { scopeOf } from "./scope.ts"
import { paletteSections } from "./sections.ts"

type Searched = { readonly state: BrowserState; readonly history: History }

/** About a millisecond of work, which a key may have to wait for. */
const READ_AT_ONCE = 100
/** A letter, a word, and enough to reach a second word or a path. */
const TRIAL_LENGTHS = [1, 3, 24]

function* steps({ state, history }: Searched): Generator<void> {
  const { tabs, archived, visited } = scopeOf(state, history)
  const entries = [...tabs, ...archived, ...visited]
  for (const [at, entry] of entries.entries()) {
    if (at % READ_AT_ONCE === 0) yield
    scoreEntry("", entry)
  }
  const sample = entries.at(-1)
  if (sample === undefined) return
  for (const text of [tabLabel(sample), bareUrl(sample.url)]) {
    for (const trial of TRIAL_LENGTHS.map((length) => text.slice(0, length))) {
      yield
      paletteSections(state, history, trial, inlineCompletion(history, state.tabs, trial))
    }
  }
}

/**
 * The first searches have every title and address to read, and run several times slower until their code is compiled.
 * They are made while the user has yet to type, in steps between which a key comes first.
 */
export const PrepareSearch = command("palette/PrepareSearch", {
  mode: "replace",
  run: async (searched: Searched, signal) => {
    const work = steps(searched)
    let isDone = false
    while (!isDone)
      isDone = await scheduler.postTask(() => work.next().done === true, { priority: "background", signal })
  },
})
