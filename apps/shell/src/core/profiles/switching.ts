import type { BrowserContext } from "../context.ts"
import type { ProfileOperations } from "../operations.ts"

export const makeProfileSwitching = (browser: BrowserContext): Pick<ProfileOperations, "selectProfile"> => ({
  selectProfile: (next) => {
    if (next === browser.profile) return
    browser.overlays.closeIfShowing("Peek")
    browser.showProfile(next)
    if (next.activeTabId !== null) return browser.select(next.activeTabId)
    browser.showTabs()
    browser.overlays.closeIfShowing("SiteControls", "Find")
    browser.ui.page.focus()
    browser.permissions.showNext()
    browser.publish()
  },
})
