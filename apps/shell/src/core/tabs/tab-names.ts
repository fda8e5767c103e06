/*
 * Tracks the one tab being renamed in browser.tabs.renamingTab and stores the name that comes of
 * it, for tabs that keepsPlace accepts.
 */
import { cutName, TAB_NAME_MAX, type TabId } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"

/** Favourite and pinned tabs can carry a name of the user's. */
export const makeTabNames = (browser: Cores) => {
  const endRenaming = (id: TabId) => {
    // The renaming of another tab goes on.
    if (browser.tabs.renamingTab === id) browser.tabs.renamingTab = null
  }

  return {
    endRenaming,
    renameLater: (id: TabId) => {
      if (!browser.tabs.keepsPlace(id)) return
      browser.tabs.renamingTab = id
      browser.window.ui.page.focus()
      browser.window.publish()
    },

    rename: (id: TabId, name: string) => {
      endRenaming(id)
      const tab = browser.tabs.get(id)
      if (tab !== undefined && browser.tabs.keepsPlace(id)) {
        const kept = cutName(name, TAB_NAME_MAX)
        // A tab titled "Mail" that is renamed to "Mail" keeps null, just as for an empty name.
        tab.name = kept === "" || kept === tab.title ? null : kept
        browser.persistence.changed(tab.profile)
      }
      browser.window.publish()
    },
  }
}
