import { type BrowserState, type Overlay, privateOnScreen } from "@ferrune/protocol"
import { defineLayer, type LayerModel } from "../layer/index.ts"
import { beginFinding, FindField, type FindMessage, updateQuery } from "./find-field.tsx"

type Own = { readonly query: string }

const findIn = ({ overlay }: BrowserState): Extract<Overlay, { readonly _tag: "Find" }> | null =>
  overlay?._tag === "Find" ? overlay : null

/** The last query comes back with the bar, but nothing of a private profile is seen in another one. */
const keptQuery = ({ browser, query }: LayerModel<Own>, state: BrowserState): string => {
  const leftPrivate = browser !== null && privateOnScreen(browser) && browser.activeProfileId !== state.activeProfileId
  return leftPrivate ? "" : query
}

export const FindBar = defineLayer<Own, FindMessage>({
  name: "FindBar",
  class: "find-layer",
  // Asking for the bar again raises the request, and starts over in a bar that is open already.
  shows: (state) => findIn(state)?.request ?? null,
  exitMillis: 130,
  givesWayTo: ({ overlay }) => overlay !== null,
  backdrop: false,
  initial: { query: "" },
  remembers: (before, state) => ({ query: keptQuery(before, state) }),
  opened: (state, before) => {
    const query = keptQuery(before, state)
    return [{ query }, beginFinding(query, findIn(state))]
  },
  update: updateQuery,
  view: ({ model: { query }, shown, open, send }) => (
    <FindField class="float" query={query} finding={findIn(shown)} open={open} send={send} />
  ),
})
