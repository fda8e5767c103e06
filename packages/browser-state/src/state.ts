/*
 * Defines the store's whole state as read-only data, with lookups that work out a tab's zone, the
 * pin count and the visible panes from it. Nothing is cached, so the answers can't go stale.
 */
import { type PinnedTree, type Split, splitOf, type TabId, type TabOrder, type TabZone } from "@ferrune/protocol"
import type { ClosedTab } from "./closed-tabs.ts"

export interface BrowserStoreState {
  readonly order: TabOrder
  readonly pinnedTree: PinnedTree
  /** Null while the profile shows its home page. */
  readonly activeTabId: TabId | null
  readonly splits: ReadonlyArray<Split>
  readonly closed: ReadonlyArray<ClosedTab>
}

export const emptyState: BrowserStoreState = {
  order: [],
  pinnedTree: [],
  activeTabId: null,
  splits: [],
  closed: [],
}

export const zoneOf = (state: BrowserStoreState, id: TabId): TabZone | undefined =>
  state.order.find((row) => row.id === id)?.zone

/**
 * Favorites count too, so a tab that goes from Pinned to Favorite leaves the number as it is.
 */
export const pinCount = (state: BrowserStoreState): number => state.order.filter((row) => row.zone !== "Today").length

/** The tabs on screen, from left to right. */
export const shownIdsOf = (state: BrowserStoreState): ReadonlyArray<TabId> =>
  state.activeTabId === null ? [] : (splitOf(state.splits, state.activeTabId)?.tabs ?? [state.activeTabId])
