import type { Page, PageHandlers } from "@ferrune/engine"
import type { Cores } from "../../cores.ts"
import type { TabRecord } from "../../state/records.ts"
import { opensFromPage, sameSite } from "../link-sites.ts"

/** What a tab's page asks before it opens a window, sees a key or goes. */
export const answerPage = (browser: Cores, tab: TabRecord, page: Page): PageHandlers => {
  const isShownTab = () => browser.tabs.active() === tab

  /** Links from kept tabs to other sites are previewed, so that the kept tab stays where it is. */
  const peeks = (url: string) =>
    browser.tabs.keepsPlace(tab.id) &&
    isShownTab() &&
    browser.overlays.shown === null &&
    !browser.tabs.isLedByAgent(tab.id) &&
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
        browser.window.openPeek(tab.profile, url, tab.id)
        return "Deny"
      }
      return browser.tabs.openWindowFrom(tab.profile, url, disposition, page.isPrograms?.() === true, tab.id)
    },
    keyDown: (key) => (key === "Escape" && dismissPrompt()) || browser.features.pageKey(tab, key),
    beforeUnload: (signal) => browser.tabs.mayUnload(tab.id, signal),
  }
}
