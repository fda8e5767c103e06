import type { BrowserState, History } from "@ferrune/protocol"
import { command } from "../../runtime/index.ts"
import { inlineCompletion } from "./completion.ts"
import { paletteSections } from "./sections.ts"

type Searched = { readonly state: BrowserState; readonly history: History }

/** Letters that most titles hold. */
const TRIAL = "ea"

/** The first search has every title and address to read. It runs while the user has yet to type, so that no key waits. */
export const PrepareSearch = command("palette/PrepareSearch", {
  run: ({ state, history }: Searched) => {
    requestIdleCallback(() => paletteSections(state, history, TRIAL, inlineCompletion(history, state.tabs, TRIAL)))
  },
})
