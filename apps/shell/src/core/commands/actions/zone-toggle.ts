/*
 * Toggles the active tab between a given zone and Today, and remembers by tab record the place it
 * left. A tab pinned from Today index 2 has that place stored, so the next toggle hands index 2
 * back to the move. The weak map lets a record be collected once nothing else holds it.
 */
import { type FolderId, findFolder, levelOf, placeInZone, splitOf, type TabId, type TabZone } from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import type { ProfileRecord, TabRecord } from "../../state/records.ts"

interface LeftPlace {
  readonly zone: TabZone
  readonly index: number
  readonly folder: FolderId | null
  /** Among the folder's children. */
  readonly child: number
}

const placeOf = ({ order, splits, pinnedTree }: ProfileRecord, id: TabId): LeftPlace | undefined => {
  // A tab in a split is located by the split's first tab.
  const lead = splitOf(splits, id)?.tabs[0] ?? id
  const place = placeInZone(order, lead)
  if (place === undefined) return undefined
  const level = place.zone === "Pinned" ? levelOf(pinnedTree, lead) : undefined
  const child = level?.siblings.findIndex((node) => node.id === lead) ?? 0
  return { ...place, folder: level?.parent ?? null, child }
}

/** Moves the shown tab into the zone or back out of it, each time to where it stood there before. */
export const makeZoneToggle = (browser: Cores) => {
  /** Where a tab stood before it went into the other zone. */
  const leftPlaces = new WeakMap<TabRecord, LeftPlace>()

  const moveTo = (owner: ProfileRecord, id: TabId, zone: TabZone, place: LeftPlace | undefined) => {
    // With no remembered place in the target zone, the tab goes to the end.
    if (place?.zone !== zone) return browser.tabs.move(id, zone, Number.POSITIVE_INFINITY)
    const { folder, index, child } = place
    // The remembered folder may be gone by now, in which case the plain index in the zone is used.
    const isThere = folder === null || findFolder(owner.pinnedTree, folder) !== undefined
    if (zone === "Pinned" && isThere) browser.tabs.movePinned(id, folder, child)
    else browser.tabs.move(id, zone, index)
  }

  return (zone: TabZone): void => {
    const owner = browser.profiles.shown
    const id = owner.activeTabId
    const tab = id === null ? undefined : browser.tabs.get(id)
    const place = tab && placeOf(owner, tab.id)
    if (tab === undefined || place === undefined) return
    // Read before the next line overwrites it with the present place.
    const earlier = leftPlaces.get(tab)
    leftPlaces.set(tab, place)
    moveTo(owner, tab.id, place.zone === zone ? "Today" : zone, earlier)
  }
}
