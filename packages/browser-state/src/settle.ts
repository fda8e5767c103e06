import {
  childrenOf,
  gatherTabs,
  insertNode,
  type PinnedTree,
  parentOf,
  removeNode,
  type Split,
  settle,
  type TabId,
  tabNode,
} from "@ferrune/protocol"
import { keepPanes } from "./splits.ts"
import { type BrowserStoreState, zoneOf } from "./state.ts"

const siblingsOf = (tree: PinnedTree, id: TabId): PinnedTree => {
  const parent = parentOf(tree, id)
  return (parent === undefined ? undefined : childrenOf(tree, parent)) ?? []
}

export const removeTabs = (tree: PinnedTree, ids: ReadonlyArray<TabId>): PinnedTree =>
  ids.reduce((rest, id) => removeNode(rest, id).tree, tree)

/** Whether the tabs stand side by side, in this order, in one folder or at the top level. */
export const siblingsInTree = (state: BrowserStoreState, ids: ReadonlyArray<TabId>): boolean => {
  const [first] = ids
  if (first === undefined) return false
  const siblings = siblingsOf(state.pinnedTree, first)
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
  const parent = parentOf(tree, lead) ?? null
  const index = Math.max(
    0,
    siblingsOf(tree, lead).findIndex((node) => node.id === lead),
  )
  const together = members.reduce(
    (placed, id, at) => insertNode(placed, parent, index + at, tabNode(id)),
    removeTabs(tree, [lead]),
  )
  const settled = settle(together, state.order)
  return { ...state, pinnedTree: settled.tree, order: settled.order }
}

const keepWhole = (state: BrowserStoreState, split: Split): BrowserStoreState => {
  const start = state.order.findIndex((row) => split.tabs.includes(row.id))
  const lead = state.order[start]
  if (lead === undefined) return state
  const inOrder = split.tabs.every((id, at) => {
    const row = state.order[start + at]
    return row?.id === id && row.zone === lead.zone
  })
  if (inOrder && (lead.zone !== "Pinned" || siblingsInTree(state, split.tabs))) return state
  const gathered = { ...state, order: gatherTabs(state.order, split.tabs, lead.zone, lead.id) }
  return lead.zone === "Pinned" ? placeSplitInTree(gathered, split.tabs, lead.id) : gathered
}

/** Favorites leave their splits; the tabs of each split then come together in the zone of the first of them. */
export const keepSplitsWhole = (state: BrowserStoreState): BrowserStoreState => {
  const splits = state.splits.flatMap((split) =>
    split.tabs.some((id) => zoneOf(state, id) === "Favorite")
      ? keepPanes(split, (id) => zoneOf(state, id) !== "Favorite")
      : [split],
  )
  return splits.reduce(keepWhole, { ...state, splits })
}

/** Makes order, pinned tree and splits agree after any of them changed. */
export const settlePinned = (state: BrowserStoreState): BrowserStoreState => {
  const { tree, order } = settle(state.pinnedTree, state.order)
  return keepSplitsWhole({ ...state, pinnedTree: tree, order })
}
