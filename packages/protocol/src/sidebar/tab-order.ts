import type { TabId } from "../identifiers.ts"
import type { TabZone } from "./sidebar.ts"

/** One row of a profile's tab order, which stays sorted by the rank of its zones. */
export interface PlacedTab {
  readonly id: TabId
  readonly zone: TabZone
}

export type TabOrder = ReadonlyArray<PlacedTab>

export const RANK: Record<TabZone, number> = { Favorite: 0, Pinned: 1, Today: 2 }

export const withZone = (row: PlacedTab, zone: TabZone): PlacedTab => ({ ...row, zone })

export const sidebarOrder = <Row extends { readonly zone: TabZone }>(rows: ReadonlyArray<Row>): ReadonlyArray<Row> =>
  rows.toSorted((a, b) => RANK[a.zone] - RANK[b.zone])

const positionIn = (sorted: TabOrder, zone: TabZone, index: number): number => {
  const start = sorted.filter((row) => RANK[row.zone] < RANK[zone]).length
  const count = sorted.filter((row) => row.zone === zone).length
  return start + (index < count ? Math.max(0, index) : count)
}

/** Puts the tabs, in the order of `ids`, into the zone; `index` counts the zone's other tabs. */
export const moveTabs = (
  order: TabOrder,
  ids: ReadonlyArray<TabId>,
  zone: TabZone,
  index: number,
  rezone = withZone,
): TabOrder => {
  const moving = new Set(ids)
  const moved = [...moving].flatMap((id) => order.find((row) => row.id === id) ?? [])
  const rest = sidebarOrder(order.filter((row) => !moving.has(row.id)))
  return rest.toSpliced(positionIn(rest, zone, index), 0, ...moved.map((row) => rezone(row, zone)))
}

export const moveTab = (order: TabOrder, id: TabId, zone: TabZone, index: number, rezone = withZone): TabOrder =>
  moveTabs(order, [id], zone, index, rezone)

/** Brings the tabs together where the tab `at`, which may be one of them, stands among the zone's other tabs. */
export const gatherTabs = (
  order: TabOrder,
  ids: ReadonlyArray<TabId>,
  zone: TabZone,
  at: TabId,
  rezone = withZone,
): TabOrder => {
  const sorted = sidebarOrder(order)
  const anchor = sorted.findIndex((row) => row.id === at)
  const before = sorted.slice(0, Math.max(0, anchor))
  return moveTabs(sorted, ids, zone, before.filter((row) => row.zone === zone && !ids.includes(row.id)).length, rezone)
}

/** The order without the tab, and the tab that is active then: the one that took a closed active tab's place. */
export const withoutTab = (
  order: TabOrder,
  active: TabId | null,
  id: TabId,
): { readonly order: TabOrder; readonly active: TabId | null } => {
  const at = order.findIndex((row) => row.id === id)
  if (at === -1) return { order, active }
  const rest = order.toSpliced(at, 1)
  const heir = rest[at] ?? rest.at(-1)
  return { order: rest, active: active === id ? (heir?.id ?? null) : active }
}

export const placeInZone = (
  order: TabOrder,
  id: TabId,
): { readonly zone: TabZone; readonly index: number } | undefined => {
  const zone = order.find((row) => row.id === id)?.zone
  if (zone === undefined) return undefined
  return { zone, index: order.filter((row) => row.zone === zone).findIndex((row) => row.id === id) }
}
