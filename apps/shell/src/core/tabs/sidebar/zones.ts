import type { StoreAction } from "@ferrune/browser-state"
import type { TabId, TabZone } from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import type { ProfileRecord } from "../../state/records.ts"
import { urlOf } from "../browser-model.ts"

export const makeZones = (browser: Cores) => {
  const enterToday = (id: TabId) => {
    const tab = browser.tabs.get(id)
    if (tab === undefined) return
    // Else a pin that was not looked at for long would be archived at once.
    tab.lastShown = browser.now()
    tab.name = null
    tab.ledFrom = undefined
    browser.tabs.endRenaming(id)
  }

  /**
   * Sends the profile's store one action. A tab that comes into Today by it counts as just shown and loses its own
   * name; one that leaves Today leaves its group.
   */
  const arrange = (owner: ProfileRecord, action: StoreAction): boolean => {
    const before = new Map(owner.order.map(({ id, zone }) => [id, zone]))
    if (!owner.dispatch(action)) return false
    for (const { id, zone } of owner.order) {
      const left = before.get(id)
      if (left === undefined || left === zone) continue
      const tab = browser.tabs.get(id)
      if (tab) tab.pinnedUrl = zone === "Pinned" ? urlOf(tab) : undefined
      if (zone === "Today") enterToday(id)
      else if (left === "Today") browser.tabs.leaveGroup(id)
    }
    return true
  }

  return {
    arrange,
    move: (id: TabId, zone: TabZone, index: number) => {
      const owner = browser.tabs.get(id)?.profile
      if (owner === undefined) return
      arrange(owner, { _tag: "Move", id, zone, index })
      if (owner === browser.profiles.shown) browser.window.showTabs()
      browser.window.publish()
    },
  }
}
