import type { Page, PageHandlers } from "@ferrune/engine"
import type { BrowserContext } from "../../context.ts"
import type { TabRecord } from "../../state/records.ts"
import { opensFromPage, sameSite } from "../link-sites.ts"

/** What a tab's page asks before it opens a window, sees a key or goes. */
export const answerPage = (browser: BrowserContext, tab: TabRecord, page: Page): PageHandlers => {
  const isShownTab = () => browser.shownTab() === tab

  /** Links from kept tabs to other sites are previewed, so that the kept tab stays where it is. */
  const peeks = (url: string) =>
    browser.keepsPlace(tab.id) &&
    isShownTab() &&
    browser.overlays.shown === null &&
    !browser.drivenOrOpenedByDriven(page) &&
    !sameSite(page.url(), url)

  const dismissPrompt = () => {
    const prompt = isShownTab() ? browser.permissions.prompts.first(tab.id) : undefined
    if (prompt === undefined || browser.overlays.shown?._tag !== "PermissionPrompt") return false
    browser.permissions.answer(prompt.id, "Dismiss")
    return true
  }

  return {
    openWindow: (url, disposition) => {
      if (disposition === "ForegroundTab" && opensFromPage(url) && peeks(url)) {
        browser.openPeek(tab.profile, url, tab.id)
        return "Deny"
      }
      return browser.openWindowFrom(tab.profile, url, disposition, browser.drivenOrOpenedByDriven(page), tab.id)
    },
    keyDown: (key) => (key === "Escape" && dismissPrompt()) || browser.features.pageKey(tab, key),
    beforeUnload: (signal) => browser.mayUnload(tab.id, signal),
  }
}
