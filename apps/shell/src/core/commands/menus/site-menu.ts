/*
 * Builds the menu of actions for the site in the active tab and shows it at the given point, or
 * does nothing when there is no such tab or it has no live page. Clearing data and viewing the
 * source both need the page to have an origin, and are disabled without one.
 */
import type { Cores } from "../../cores.ts"
import { originOf, withoutOrigin } from "../../profiles/site-permissions.ts"
import { live } from "../../tabs/browser-model.ts"
import { action, inGroups } from "./menu-items.ts"

/** What the site controls offer besides what they show. */
export const makeSiteMenu = (browser: Cores) => ({
  siteMenu: (x: number, y: number) => {
    const tab = browser.tabs.active()
    const page = tab && live(tab)
    if (!tab || !page) return
    const owner = tab.profile
    const origin = originOf(page.url())
    const choice = (label: string, run: () => void, enabled?: boolean) => {
      // The controls close before the action runs, so that nothing the action opens is closed
      // along with them.
      const closeAndRun = () => {
        browser.overlays.close()
        run()
      }
      return action(label, closeAndRun, enabled)
    }
    const forgetPermissions = () => {
      if (origin !== null) browser.permissions.save(withoutOrigin(owner.decisions, origin), owner)
    }
    // Zoom is compared in whole percent: a factor of 1.004 rounds to 100 and leaves "Actual Size"
    // disabled, while 1.1 gives 110 and enables it.
    const items = inGroups(
      [
        choice(
          "Clear Cookies and Site Data",
          () => void browser.runFork(browser.tabs.clearSiteData(page)),
          origin !== null,
        ),
        choice(
          "Reset Permissions for This Site",
          forgetPermissions,
          owner.decisions.some((decision) => decision.origin === origin),
        ),
      ],
      [
        choice("Actual Size", () => browser.tabs.zoomSite("Reset", page), Math.round(page.zoom() * 100) !== 100),
        choice("Reload Without Cache", page.reloadIgnoringCache),
      ],
      [
        choice(
          "View Page Source",
          () => browser.tabs.open(owner, `view-source:${page.url()}`, true, "Today"),
          origin !== null,
        ),
      ],
    )
    browser.overlays.showMenu("More Site Controls", items, x, y)
  },
})
