import { type ArchivedTab, type BrowserState, type History, paletteModeOf, splitOf, type Tab } from "@ferrune/protocol"
import { type OfferedAction, offeredActions } from "./actions.ts"
import { type ModResult, modResults } from "./mod-results.ts"

/** What the command bar searches, whatever is typed: what is open, was put away or was visited, each address once. */
export type Scope = {
  readonly state: BrowserState
  readonly history: History
  readonly tabs: ReadonlyArray<Tab>
  readonly archived: ReadonlyArray<ArchivedTab>
  readonly visited: History
  readonly actions: ReadonlyArray<OfferedAction>
  readonly mods: ReadonlyArray<ModResult>
}

/** The open tabs that can be gone to, or join the split. */
const candidateTabs = (state: BrowserState, splitting: boolean): ReadonlyArray<Tab> => {
  if (!splitting) return state.tabs.filter(({ id }) => id !== state.activeTabId)
  const partners = splitOf(state.splits, state.activeTabId)?.tabs ?? [state.activeTabId]
  return state.tabs.filter(({ id, zone }) => zone !== "Favorite" && !partners.includes(id))
}

const gather = (state: BrowserState, history: History): Scope => {
  const splitting = paletteModeOf(state) === "Split"
  const listed = new Set(state.tabs.map(({ url }) => url))
  const archived = splitting ? [] : state.archive.tabs.filter(({ url }) => !listed.has(url))
  for (const { url } of archived) listed.add(url)
  return {
    state,
    history,
    tabs: candidateTabs(state, splitting),
    archived,
    visited: history.filter(({ url }) => !listed.has(url)),
    actions: splitting ? [] : offeredActions(state),
    mods: splitting ? [] : modResults(state),
  }
}

const known = new WeakMap<BrowserState, Scope>()

/** Kept from key to key. */
export const scopeOf = (state: BrowserState, history: History): Scope => {
  const last = known.get(state)
  const scope = last?.history === history ? last : gather(state, history)
  known.set(state, scope)
  return scope
}
