/*
 * Turns a request to show a tab beside the active one into a new state, or hands back the same
 * state object when that can't be done. Panes and sizes are worked out from the old split first;
 * then the tab leaves any split it was in, the rows are gathered, and settlePinned brings order,
 * tree and splits back into agreement.
 */
import {
  evenSizes,
  gatherTabs,
  MAX_SPLIT_TABS,
  normalSizes,
  type Split,
  type SplitId,
  type SplitSide,
  splitOf,
  type TabId,
  type TabZone,
} from "@ferrune/protocol"
import { placeSplitInTree, settlePinned } from "./settle.ts"
import { leaveSplit } from "./splits.ts"
import { type BrowserStoreState, zoneOf } from "./state.ts"

const canSplit = (zone: TabZone | undefined): zone is "Pinned" | "Today" => zone === "Pinned" || zone === "Today"

const withSplit = (splits: ReadonlyArray<Split>, split: Split): ReadonlyArray<Split> =>
  splits.some(({ id }) => id === split.id)
    ? splits.map((other) => (other.id === split.id ? split : other))
    : [...splits, split]

/** Joins a tab to the split of the active tab, or moves it to one end when it is in that split already. */
export const splitTab = (
  state: BrowserStoreState,
  { id, side, splitId }: { readonly id: TabId; readonly side: SplitSide; readonly splitId: SplitId },
): BrowserStoreState => {
  const active = state.activeTabId
  const zone = active === null ? undefined : zoneOf(state, active)
  if (active === null || !canSplit(zone) || !canSplit(zoneOf(state, id))) return state

  const current = splitOf(state.splits, active)
  const members = current?.tabs ?? [active]
  const others = members.filter((tab) => tab !== id)
  const [first] = others
  if (first === undefined) return state
  // Nothing was filtered out when id was no member yet, so equal lengths mean that it joins.
  const joins = others.length === members.length
  if (joins && members.length >= MAX_SPLIT_TABS) return state

  const tabs = side === "Left" ? [id, ...others] : [...others, id]
  // Moving a to the right of a, b, c with sizes 1/6, 2/6, 3/6 gives 2/6, 3/6, 1/6.
  const shares = tabs.map((tab) => current?.sizes[members.indexOf(tab)] ?? 0)
  const sizes = joins ? evenSizes(tabs.length) : normalSizes(shares, tabs.length)
  // Must come before the join, or id would stay listed in its old split too.
  const free = joins ? leaveSplit(state, id) : state
  const joined = {
    ...free,
    splits: withSplit(free.splits, { id: current?.id ?? splitId, tabs, sizes }),
    order: gatherTabs(free.order, tabs, zone, first),
  }
  return settlePinned(zone === "Pinned" ? placeSplitInTree(joined, tabs, first) : joined)
}
