/*
 * Computes the next state of tabs, pinned tree, splits, selection and closed tabs from the current
 * state and one action. Nothing is changed in place, and a refused action gives back the same
 * object, by which a caller can tell that nothing happened. Most actions first change the order of
 * rows or the tree and then pass the result through settlePinned, which brings order, tree and
 * splits back into agreement. Those that touch only the selection, the sizes or the closed tabs
 * skip that step.
 */
import {
  moveTab,
  moveTabs,
  normalSizes,
  removeNode,
  sidebarOrder,
  splitOf,
  type TabId,
  type TabOrder,
  type TabZone,
  withoutTab,
  withZone,
} from "@ferrune/protocol"
import type { ActionOf, Place, StoreAction } from "./action.ts"
import { withClosed } from "./closed-tabs.ts"
import { placeSplitInTree, removeTabs, settlePinned } from "./settle.ts"
import { splitTab } from "./split-tab.ts"
import { keepPanes, leaveSplit } from "./splits.ts"
import { type BrowserStoreState, zoneOf } from "./state.ts"

/**
 * Changes the zone but not the position of a row, so the result may have zones out of order until
 * it is settled.
 */
const rezoned = (order: TabOrder, ids: ReadonlySet<TabId>, zone: TabZone): TabOrder =>
  order.map((row) => (ids.has(row.id) ? withZone(row, zone) : row))

const insert = (state: BrowserStoreState, { id, zone, index }: Place): BrowserStoreState => {
  if (zoneOf(state, id) !== undefined) return state
  // The new row is first put at the end, because moveTab places a tab that is already in the list.
  const inserted = { ...state, order: moveTab([...state.order, { id, zone }], id, zone, index) }
  return zone === "Pinned" ? settlePinned(inserted) : inserted
}

const insertAll = (state: BrowserStoreState, { rows, tree }: ActionOf<"InsertAll">): BrowserStoreState => {
  const known = new Set(state.order.map(({ id }) => id))
  // `known.add` gives back the set, which counts as true, so the filter also remembers what it
  // lets through. With tab a open, the rows b, b, a add only b, once.
  const added = rows.filter(({ id }) => !known.has(id) && known.add(id))
  return settlePinned({ ...state, order: sidebarOrder([...state.order, ...added]), pinnedTree: tree })
}

/**
 * Compares which tabs are pinned and in what order; their folders don't matter here.
 */
const samePins = (a: TabOrder, b: TabOrder): boolean => {
  const pins = (order: TabOrder) => order.filter((row) => row.zone === "Pinned")
  const [before, after] = [pins(a), pins(b)]
  return before.length === after.length && before.every((row, at) => row.id === after[at]?.id)
}

/** A split moves as a whole, except into the Favorites, which have none. */
const move = (state: BrowserStoreState, { id, zone, index }: Place): BrowserStoreState => {
  if (zoneOf(state, id) === undefined) return state
  // Only the tab itself goes to the Favorites; the other tabs of its split stay where they are.
  const free = zone === "Favorite" ? leaveSplit(state, id) : state
  const moving = splitOf(free.splits, id)?.tabs ?? [id]
  const order = moveTabs(free.order, moving, zone, index)
  const moved = { ...free, order }
  // When the pinned order is the same after the move, the tree is kept as it is, so a tab dropped
  // where it already stood stays in its folder.
  if (zone !== "Pinned" || samePins(free.order, order)) return settlePinned(moved)
  // The moved tabs leave their old places in the tree, which would otherwise contradict the new
  // order. A split is then placed there as a whole, while a single tab is left to settlePinned.
  const lifted = { ...moved, pinnedTree: removeTabs(free.pinnedTree, moving) }
  return settlePinned(moving[1] === undefined ? lifted : placeSplitInTree(lifted, moving, moving[0] ?? id))
}

const syncPins = (state: BrowserStoreState, { tree, removed }: ActionOf<"SyncPins">): BrowserStoreState => {
  // A split takes its tabs along into one zone: a tab that stayed in it would be pinned again at once,
  // and the next exchange would bring the removed pin back on every device.
  const splits = state.splits.flatMap((split) =>
    split.tabs.every((id) => removed.has(id)) ? [split] : keepPanes(split, (id) => !removed.has(id)),
  )
  const synced = settlePinned({ ...state, splits, pinnedTree: tree, order: rezoned(state.order, removed, "Today") })
  // Without a selection, the first row becomes the active one; with no rows at all it stays null.
  return { ...synced, activeTabId: synced.activeTabId ?? synced.order[0]?.id ?? null }
}

const resize = (state: BrowserStoreState, { id, sizes }: ActionOf<"Resize">): BrowserStoreState => {
  const at = state.splits.findIndex((split) => split.id === id)
  const split = state.splits[at]
  // An unknown id gives index -1 and so no split. Sizes have to match the panes in number, or they
  // can't be assigned to them.
  if (split === undefined || sizes.length !== split.tabs.length) return state
  return { ...state, splits: state.splits.with(at, { ...split, sizes: normalSizes(sizes, sizes.length) }) }
}

/** The joining tabs follow the group's last tab in Today; a new group starts at the top. */
export const groupTabs = (state: BrowserStoreState, action: ActionOf<"Group">): BrowserStoreState => {
  const joining = action.joining.filter((id) => zoneOf(state, id) !== undefined)
  if (joining.length === 0) return state
  // The tabs are placed one by one below, which would tear apart any split they were still in.
  const free = joining.reduce(leaveSplit, state)
  const together = new Set(action.members)
  // Each tab is placed in the order that the one before it left. With a, b, c, d in Today, the
  // member b and d and a joining, d goes after b, giving a, b, d, c; then a goes after d, giving
  // b, d, a, c.
  const order = joining.reduce((placed, id) => {
    const others = placed.filter((row) => row.zone === "Today" && row.id !== id)
    // Gives -1 when no tab of the group is in Today, which makes the index below 0, the top.
    const last = others.findLastIndex((row) => together.has(row.id))
    together.add(id)
    return moveTab(placed, id, "Today", last + 1)
  }, free.order)
  return settlePinned({ ...free, order })
}

/**
 * When the active tab of a split closes, the pane after it takes over, or the one before it if it
 * was last: of a, b, c, closing b selects c and closing c selects b. In all other cases withoutTab
 * decides from the order.
 */
const activeAfterClose = (state: BrowserStoreState, id: TabId): TabId | null => {
  const split = splitOf(state.splits, id)
  if (state.activeTabId !== id || split === undefined) return withoutTab(state.order, state.activeTabId, id).active
  const at = split.tabs.indexOf(id)
  return split.tabs[at + 1] ?? split.tabs[at - 1] ?? null
}

const close = (state: BrowserStoreState, { id, keep, closed }: ActionOf<"Close">): BrowserStoreState => {
  if (zoneOf(state, id) === undefined) return state
  // Has to be found while the tab still has its row and its split, as both are gone further down.
  const activeTabId = activeAfterClose(state, id)
  // The row stays, so nothing is added to the closed tabs, even if the action brings an entry.
  if (keep) return { ...leaveSplit(state, id), activeTabId }
  const rest = leaveSplit({ ...state, order: withoutTab(state.order, null, id).order }, id)
  const remembered = closed === undefined ? state.closed : withClosed(state.closed, closed)
  // The selection found above is set after the spread, so it wins over the one in the settled
  // state.
  return { ...settlePinned(rest), activeTabId, closed: remembered }
}

const reopen = (state: BrowserStoreState, { id }: ActionOf<"Reopen">): BrowserStoreState => {
  const entry = state.closed.at(-1)
  // The tab needs a row already: reopening only moves it to where the closed one stood, so it has
  // to be inserted first.
  if (entry === undefined || zoneOf(state, id) === undefined) return state
  // Takes the newest entry off the list, and the tab out of the tree in case it was inserted as a
  // pinned one, so that its new place follows from the entry's zone and index.
  return settlePinned({
    ...state,
    closed: state.closed.slice(0, -1),
    pinnedTree: removeNode(state.pinnedTree, id).tree,
    order: moveTab(state.order, id, entry.zone, entry.index),
  })
}

/** Tabs may have closed since the saved splits and active tab were read. */
const restore = (state: BrowserStoreState, { state: saved }: ActionOf<"Restore">): BrowserStoreState => {
  const restored = { ...state, ...saved }
  // Open tabs that no restored split has claimed yet. Deleting gives true only the first time, so
  // with splits of 1, 2 and of 2, 3, tab 2 stays in the first and the second is left with 3.
  // Closed tabs drop out in the same way.
  const free = new Set(state.order.map((row) => row.id))
  const { activeTabId } = restored
  // The active tab has to be checked before the splits are built, since they empty the set:
  // otherwise an active tab inside a split would look closed.
  return settlePinned({
    ...restored,
    activeTabId: activeTabId === null || free.has(activeTabId) ? activeTabId : state.activeTabId,
    splits: restored.splits.flatMap((split) => keepPanes(split, (id) => free.delete(id))),
  })
}

/** The next state; the same one when the action is refused. */
export const reduce = (state: BrowserStoreState, action: StoreAction): BrowserStoreState => {
  switch (action._tag) {
    case "Insert":
      return insert(state, action)
    case "InsertAll":
      return insertAll(state, action)
    case "Home":
      return { ...state, activeTabId: null }
    case "Select":
      return zoneOf(state, action.id) === undefined ? state : { ...state, activeTabId: action.id }
    case "Move":
      return move(state, action)
    case "SetPinned": {
      // Without `pin` the set is empty, and no row changes its zone.
      const order = rezoned(state.order, new Set(action.pin), "Pinned")
      return settlePinned({ ...state, order, pinnedTree: action.tree })
    }
    case "SyncPins":
      return syncPins(state, action)
    case "Split":
      return splitTab(state, action)
    case "Separate": {
      const splits = state.splits.filter((split) => split.id !== action.id)
      // The tabs keep their rows and only the split goes. An unknown id removes nothing, so the
      // action counts as refused.
      return splits.length === state.splits.length ? state : { ...state, splits }
    }
    case "Resize":
      return resize(state, action)
    case "Group":
      return groupTabs(state, action)
    case "Close":
      return close(state, action)
    case "Reopen":
      return reopen(state, action)
    case "ForgetClosed":
      return { ...state, closed: [] }
    case "Restore":
      return restore(state, action)
    default:
      // Stops the type check when an action is added to the union without a case here.
      return action satisfies never
  }
}
