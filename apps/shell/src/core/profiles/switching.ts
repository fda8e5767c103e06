/*
 * Switches the window to another profile, by position or by record; an index past the end does
 * nothing.
 */
import type { Cores } from "../cores.ts"
import type { ProfileRecord } from "../state/records.ts"

export const makeProfileSwitching = (browser: Cores) => ({
  selectAt: (index: number) => {
    const profile = browser.profiles.all[index]
    if (profile !== undefined) browser.profiles.select(profile)
  },
  select: (next: ProfileRecord) => {
    if (next === browser.profiles.shown) return
    browser.overlays.closeIfShowing("Peek")
    browser.profiles.show(next)
    // The steps below are only for a profile without an active tab, where the page of the window
    // itself takes the focus.
    if (next.activeTabId !== null) return browser.tabs.showActive(next)
    browser.window.showTabs()
    browser.overlays.closeIfShowing("SiteControls", "Find")
    browser.window.ui.page.focus()
    browser.permissions.showNext()
    browser.window.publish()
  },
})
