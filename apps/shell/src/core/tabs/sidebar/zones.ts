import type { TabId } from "@ferrune/protocol"
import type { BrowserContext } from "../../context.ts"
import type { SidebarOperations } from "../../operations.ts"

export const makeZones = (browser: BrowserContext): Pick<SidebarOperations, "arrange" | "move"> => {
  const enterToday = (id: TabId) => {
    const tab = browser.tabs.get(id)
    if (tab === undefined) return
    // Else a pin that was not looked at for long would be archived at once.
    tab.lastShown = browser.now()
    tab.name = null
    if (browser.renamingTab === id) browser.renamingTab = null
  }

  const arrange: SidebarOperations["arrange"] = (owner, action) => {
    const before = new Map(owner.order.map(({ id, zone }) => [id, zone]))
    if (!owner.dispatch(action)) return false
    for (const { id, zone } of owner.order) {
      const left = before.get(id)
      if (left === undefined || left === zone) continue
      if (zone === "Today") enterToday(id)
      else if (left === "Today") browser.leaveGroup(id)
    }
    return true
  }

  return {
    arrange,
    move: (id, zone, index) => {
      const owner = browser.tabs.get(id)?.profile
      if (owner === undefined) return
      arrange(owner, { _tag: "Move", id, zone, index })
      if (owner === browser.profile) browser.showTabs()
      browser.publish()
    },
  }
}
