import { cutName, TAB_NAME_MAX } from "@ferrune/protocol"
import type { BrowserContext } from "../context.ts"
import type { SidebarOperations } from "../operations.ts"
import { titleOf } from "./browser-model.ts"

/** Favourite and pinned tabs can carry a name of the user's. */
export const makeTabNames = (browser: BrowserContext): Pick<SidebarOperations, "renameTabLater" | "renameTab"> => ({
  renameTabLater: (id) => {
    if (!browser.keepsPlace(id)) return
    browser.renamingTab = id
    browser.ui.page.focus()
    browser.publish()
  },

  renameTab: (id, name) => {
    if (browser.renamingTab === id) browser.renamingTab = null
    const tab = browser.tabs.get(id)
    if (tab !== undefined && browser.keepsPlace(id)) {
      const kept = cutName(name, TAB_NAME_MAX)
      tab.name = kept === "" || kept === titleOf(tab) ? null : kept
      browser.persistence.changed(tab.profile)
    }
    browser.publish()
  },
})
