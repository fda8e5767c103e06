import type { StoreAction } from "./action.ts"
import { reduce } from "./reduce.ts"
import { type BrowserStoreState, emptyState, pinCount } from "./state.ts"

export interface StoreChange {
  /** 1 for the store's first change. */
  readonly revision: number
  /** The order, the tree, the splits or the active tab. */
  readonly tabs: boolean
  readonly closed: boolean
  readonly selection: boolean
  /** The state before the change, when it left fewer Favorite and Pinned tabs. */
  readonly pinsBefore?: BrowserStoreState
}

export interface BrowserStore {
  readonly state: BrowserStoreState
  /** Whether anything changed. The listener has heard of it by then. */
  readonly dispatch: (action: StoreAction) => boolean
}

const losesPins = (action: StoreAction, before: BrowserStoreState, after: BrowserStoreState): boolean =>
  action._tag !== "Insert" &&
  action._tag !== "InsertAll" &&
  action._tag !== "Restore" &&
  after.order !== before.order &&
  pinCount(after) < pinCount(before)

export const makeBrowserStore = (changed: (change: StoreChange) => void): BrowserStore => {
  let state = emptyState
  let revision = 0

  const dispatch = (action: StoreAction): boolean => {
    const before = state
    const after = reduce(before, action)
    const selection = after.activeTabId !== before.activeTabId
    const tabs =
      selection ||
      after.order !== before.order ||
      after.pinnedTree !== before.pinnedTree ||
      after.splits !== before.splits
    const closed = after.closed !== before.closed
    if (!tabs && !closed) return false
    state = after
    revision += 1
    const pins = losesPins(action, before, after) ? { pinsBefore: before } : {}
    changed({ revision, tabs, closed, selection, ...pins })
    return true
  }

  return {
    get state() {
      return state
    },
    dispatch,
  }
}
