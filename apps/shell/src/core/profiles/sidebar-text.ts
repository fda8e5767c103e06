/*
 * Writes a profile's sidebar and its closed tabs as text. Each place in the sidebar becomes a flat
 * entry that carries its own split, group and folder, so there is no separate list of splits or
 * groups. The order of the entries is the order of the sidebar: favorites, then the pinned tree,
 * then today's tabs.
 */
import type { BrowserStoreState, ClosedTab } from "@ferrune/browser-state"
import {
  type FolderId,
  type SavedClosedTab,
  type SavedHistory,
  type SavedTab,
  savedOfTree,
  splitOf,
  type TabGroup,
  type TabId,
  type TabZone,
  trimHistory,
} from "@ferrune/protocol"
import { savedClosedTabs, savedTabs } from "../storage/saved-tabs.ts"
import { nameOf, placeOf } from "../tabs/browser-model.ts"
import type { Tabs } from "../tabs.ts"

export type Sidebar = Pick<BrowserStoreState, "order" | "pinnedTree" | "activeTabId" | "splits">

export type SidebarTabs = Pick<Tabs, "get" | "groupOf">

/**
 * A history of one entry offers no way back or forward, and the tab's address is saved beside it
 * anyway.
 */
const keptHistory = (history: SavedHistory | null): SavedHistory | undefined =>
  history === null || history.entries.length < 2 ? undefined : trimHistory(history)

/**
 * `sizes` runs parallel to `tabs`, so a pane's size is found at its tab's index. A tab in no split
 * gives undefined.
 */
const splitEntry = ({ splits }: Sidebar, id: TabId): SavedTab["split"] => {
  const split = splitOf(splits, id)
  const size = split?.sizes[split.tabs.indexOf(id)]
  return split === undefined || size === undefined ? undefined : { id: split.id, size }
}

/**
 * The group's list of tabs is left out, since each member's entry names the group itself.
 */
const groupEntry = (group: TabGroup | undefined): SavedTab["group"] =>
  group && { id: group.id, name: group.name, color: group.color, collapsed: group.collapsed }

/** The text of `sidebar.json`; with the pins alone, that of its recovery copy. */
export const sidebarText = (sidebar: Sidebar, tabs: SidebarTabs, only: "All" | "Pins" = "All"): string => {
  // Fields that don't apply to a zone are undefined: favorites have no split, and only today's
  // tabs have a group and a time last shown. `active` is true or undefined, so only one entry
  // carries the mark.
  const entryOf = (id: TabId, zone: TabZone, folder?: FolderId): SavedTab | undefined => {
    const tab = tabs.get(id)
    if (tab === undefined) return undefined
    const { url, title, favicon, history } = placeOf(tab)
    return {
      syncId: tab.syncId,
      url,
      zone,
      title,
      favicon,
      name: nameOf(tab, zone) ?? undefined,
      folder,
      split: zone === "Favorite" ? undefined : splitEntry(sidebar, id),
      group: zone === "Today" ? groupEntry(tabs.groupOf(id)) : undefined,
      history: only === "Pins" ? undefined : keptHistory(history),
      lastShown: zone === "Today" ? tab.lastShown : undefined,
      active: id === sidebar.activeTabId || undefined,
    }
  }
  // An id without a tab adds nothing, as `flatMap` flattens the empty array away.
  const zoneEntries = (zone: TabZone) =>
    sidebar.order.flatMap((row) => (row.zone === zone ? (entryOf(row.id, zone) ?? []) : []))

  return savedTabs.write([
    ...zoneEntries("Favorite"),
    ...savedOfTree(sidebar.pinnedTree, (id, folder) => entryOf(id, "Pinned", folder)),
    ...(only === "Pins" ? [] : zoneEntries("Today")),
  ])
}

/**
 * Here any history is kept, even one with a single entry, unlike that of an open tab.
 */
export const closedText = (closed: ReadonlyArray<ClosedTab>): string =>
  savedClosedTabs.write(
    closed.map(
      ({ url, zone, index, title, favicon, history }): SavedClosedTab => ({
        url,
        zone,
        index,
        title,
        favicon,
        history: history === null ? undefined : trimHistory(history),
      }),
    ),
  )
