/*
 * Gives a profile's extensions their tabs and groups, and word of changes. Listeners join the
 * browser's own set and aren't filtered by owner here, so they stay until the returned function
 * removes them.
 */
import type { ProfileForExtensions } from "@ferrune/engine"
import type { BrowserContext } from "../../browser/context.ts"
import type { ProfileRecord } from "../../browser/records.ts"
import { groupsFor } from "./groups.ts"
import { tabsFor } from "./tabs.ts"

/** What the browser lets a profile's extensions see and do. */
export const profileForExtensions = (browser: BrowserContext, owner: () => ProfileRecord): ProfileForExtensions => ({
  tabs: tabsFor(browser, owner),
  groups: groupsFor(browser, owner),
  onChange: (listener) => {
    browser.changeListeners.add(listener)
    return () => void browser.changeListeners.delete(listener)
  },
})
