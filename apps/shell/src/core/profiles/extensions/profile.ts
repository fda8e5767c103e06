import type { ProfileForExtensions } from "@ferrune/engine"
import { searchUrl } from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import type { ProfileRecord } from "../../state/records.ts"
import { clearingFor } from "./clearing.ts"
import { faviconsFor } from "./favicons.ts"
import { groupsFor } from "./groups.ts"
import { closedTabsFor, historyFor } from "./history.ts"
import { pinnedOf } from "./pinned.ts"
import { tabsFor } from "./tabs.ts"

/** What the browser lets a profile's extensions see and do. */
export const profileForExtensions = (browser: Cores, owner: () => ProfileRecord): ProfileForExtensions => ({
  tabs: tabsFor(browser, owner),
  groups: groupsFor(browser, owner),
  history: historyFor(browser, owner),
  closedTabs: closedTabsFor(browser, owner),
  downloads: browser.downloads.forExtensions(owner),
  pinned: pinnedOf(browser, owner),
  favicon: faviconsFor(browser, owner),
  searchUrl: (text) => searchUrl(browser.window.prefs.searchEngine, text),
  clear: clearingFor(browser, owner),
  onChange: (listener) => {
    browser.window.changeListeners.add(listener)
    return () => void browser.window.changeListeners.delete(listener)
  },
})
