import { findFolder, levelOf, placeInZone, splitOf, type TabId, type TabZone } from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import type { ProfileRecord } from "../../state/records.ts"
import type { LeftPlace } from "../../tabs/variables.ts"

const placeOf = ({ order, splits, pinnedTree }: ProfileRecord, id: TabId): LeftPlace | undefined => {
  const lead = splitOf(splits, id)?.tabs[0] ?? id
  const place = placeInZone(order, lead)
  if (place === undefined) return undefined
  const level = place.zone === "Pinned" ? levelOf(pinnedTree, lead) : undefined
  const child = level?.siblings.findIndex((node) => node.id === lead) ?? 0
  return { ...place, folder: level?.parent ?? null, child }
}

/** Moves the shown tab into the zone or back out of it, each time to where it stood there before. */
export const makeZoneToggle = (browser: Cores) => {
  const moveTo = (owner: ProfileRecord, id: TabId, zone: TabZone, place: LeftPlace | undefined) => {
    if (place?.zone !== zone) return browser.tabs.move(id, zone, Number.POSITIVE_INFINITY)
    const { folder, index, child } = place
    const isThere = folder === null || findFolder(owner.pinnedTree, folder) !== undefined
    if (zone === "Pinned" && isThere) browser.tabs.movePinned(id, folder, child)
    else browser.tabs.move(id, zone, index)
  }

  return (zone: TabZone): void => {
    const owner = browser.profiles.shown
    const id = owner.activeTabId
    const place = id === null ? undefined : placeOf(owner, id)
    if (id === null || place === undefined) return
    const earlier = browser.tabs.leftPlaces.get(id)
    browser.tabs.leftPlaces.set(id, place)
    moveTo(owner, id, place.zone === zone ? "Today" : zone, earlier)
  }
}
