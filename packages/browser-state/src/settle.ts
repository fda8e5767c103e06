import {
  gatherTabs,
  insertNode,
  levelOf,
  type PinnedTree,
  removeNode,
  type Split,
  settle,
  type TabId,
  tabNode,
} from "@ferrune/protocol"
import { keepPanes } from "./splits.ts"
import type { BrowserStoreState } from "./state.ts"

export const removeTabs = (tree: PinnedTree, ids: ReadonlyArray<TabId>): PinnedTree =>
  ids.reduce((rest, id) => removeNode(rest, id).tree, tree)

/** Whether the tabs stand side by side, in this order, in one folder or at the top level. */
export const siblingsInTree = (state: BrowserStoreState, ids: ReadonlyArray<TabId>): boolean => {
  const [first] = ids
  const siblings = first === undefined ? [] : (levelOf(state.pinnedTree, first)?.siblings ?? [])
  const start = siblings.findIndex((node) => node.id === first)
  return start !== -1 && ids.every((id, at) => siblings[start + at]?.id === id)
}

/** Puts a split's tabs side by side where its lead stands, or would stand as a newly pinned tab. */
export const placeSplitInTree = (
  state: BrowserStoreState,
  members: ReadonlyArray<TabId>,
  lead: TabId,
): BrowserStoreState => {
  const followers = members.filter((id) => id !== lead)
  const { tree } = settle(
    removeTabs(state.pinnedTree, followers),
    state.order.filter((row) => !followers.includes(row.id)),
  )
  const { parent, siblings } = levelOf(tree, lead) ?? { parent: null, siblings: tree }
  const leadAt = siblings.findIndex((node) => node.id === lead)
  const together = members.reduce(
    (placed, id, at) => insertNode(placed, parent, Math.max(0, leadAt) + at, tabNode(id)),
    removeTabs(tree, [lead]),
  )
  const settled = settle(together, state.order)
  return { ...state, pinnedTree: settled.tree, order: settled.order }
}

const isWhole = (state: BrowserStoreState, split: Split): boolean => {
  const start = state.order.findIndex((row) => row.id === split.tabs[0])
  const zone = state.order[start]?.zone
  const inOrder = split.tabs.every((id, at) => {
    const row = state.order[start + at]
    return row?.id === id && row.zone === zone
  })
  return inOrder && (zone !== "Pinned" || siblingsInTree(state, split.tabs))
}

const gathered = (state: BrowserStoreState, split: Split): BrowserStoreState => {
  if (isWhole(state, split)) return state
  const lead = state.order.find((row) => split.tabs.includes(row.id))
  if (lead === undefined) return state
  const order = gatherTabs(state.order, split.tabs, lead.zone, lead.id)
  return lead.zone === "Pinned" ? placeSplitInTree({ ...state, order }, split.tabs, lead.id) : { ...state, order }
}

/** Favorites leave their splits; the tabs of each split then come together in the zone of the first of them. */
export const keepSplitsWhole = (state: BrowserStoreState): BrowserStoreState => {
  const favorites = new Set(state.order.filter((row) => row.zone === "Favorite").map((row) => row.id))
  const splits = state.splits.flatMap((split) =>
    split.tabs.some((id) => favorites.has(id)) ? keepPanes(split, (id) => !favorites.has(id)) : split,
  )
  return splits.reduce(gathered, { ...state, splits })
}

/** Makes order, pinned tree and splits agree after any of them changed. */
export const settlePinned = (state: BrowserStoreState): BrowserStoreState => {
  const { tree, order } = settle(state.pinnedTree, state.order)
  return keepSplitsWhole({ ...state, pinnedTree: tree, order })
}
