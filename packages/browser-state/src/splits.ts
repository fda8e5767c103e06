import { gatherTabs, normalSizes, type Split, splitOf, type TabId } from "@ferrune/protocol"
import type { BrowserStoreState } from "./state.ts"

/** The split with only the panes that stay, or none when a single one is left. */
export const keepPanes = (split: Split, stays: (tab: TabId) => boolean): ReadonlyArray<Split> => {
  const panes = split.tabs.map((tab, at) => ({ tab, size: split.sizes[at] ?? 0 })).filter(({ tab }) => stays(tab))
  if (panes.length < 2) return []
  const sizes = normalSizes(
    panes.map(({ size }) => size),
    panes.length,
  )
  return [{ ...split, tabs: panes.map(({ tab }) => tab), sizes }]
}

/** Takes a tab out of its split. The others close ranks, so a tab that stood between them comes after them. */
export const leaveSplit = (state: BrowserStoreState, id: TabId): BrowserStoreState => {
  const split = splitOf(state.splits, id)
  if (split === undefined) return state
  const [smaller] = keepPanes(split, (tab) => tab !== id)
  const splits = state.splits.flatMap((other) => (other === split ? (smaller ?? []) : other))
  const lead = state.order.find((row) => smaller?.tabs.includes(row.id))
  if (smaller === undefined || lead === undefined) return { ...state, splits }
  return { ...state, splits, order: gatherTabs(state.order, smaller.tabs, lead.zone, lead.id) }
}
