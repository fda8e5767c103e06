import type { Page } from "@ferrune/engine"
import { type ZoomDirection, zoomed } from "@ferrune/protocol"
import { Effect } from "effect"
import type { BrowserContext } from "../context.ts"
import type { SiteOperations } from "../operations.ts"
import { originOf, withSetting } from "../profiles/site-permissions.ts"
import { live } from "./browser-model.ts"
import { makeExtensionButtons } from "./extension-buttons.ts"

/** What the user decides about the site of a page. */
export const makeSiteControls = (browser: BrowserContext): SiteOperations => {
  const shownPage = () => {
    const tab = browser.shownTab()
    return tab && live(tab)
  }

  const ownerOf = (page: Page) => {
    const id = browser.tabIdOf(page)
    return (id !== undefined && browser.tabs.get(id)?.profile) || browser.profile
  }

  const zoom = (page: Page, direction: ZoomDirection) => {
    const percent = zoomed(Math.round(page.zoom() * 100), direction)
    page.setZoom(percent / 100)
    browser.publish()
    return percent
  }

  const setSiteMuted = (page: Page, muted: boolean) => {
    page.setMuted(muted)
    browser.publish()
  }

  const clearSiteData = Effect.fn("Browser.clearSiteData")(function* (page: Page) {
    const origin = originOf(page.url())
    if (origin === null) return
    yield* ownerOf(page)
      .session.clearData(origin)
      .pipe(Effect.catchCause((cause) => Effect.logWarning("Could not clear the site's data", cause)))
    page.reload()
  })

  return {
    setSitePermission: (permission, setting, page = shownPage()) => {
      const origin = page && originOf(page.url())
      if (!page || !origin) return
      const owner = ownerOf(page)
      browser.permissions.save(withSetting(owner.decisions, origin, permission, setting), owner)
    },
    zoomSite: (direction, page = shownPage()) => {
      if (page) zoom(page, direction)
    },
    zoomShown: (direction) => {
      const page = shownPage()
      if (page) browser.overlays.showZoom(zoom(page, direction))
    },
    setSiteMuted,
    toggleSiteMuted: () => {
      const page = shownPage()
      if (page) setSiteMuted(page, !page.isMuted())
    },
    toggleTabMuted: (id) => {
      const tab = browser.tabs.get(id)
      const page = tab && live(tab)
      if (page) setSiteMuted(page, !page.isMuted())
    },
    clearSiteData,
    shareSite: (x, y) => {
      const page = shownPage()
      if (!page) return
      browser.overlays.close()
      browser.desktop.share(browser.window, page.url(), x, y)
    },
    contentsOf: (id) => {
      const tab = browser.tabs.get(id)
      if (!tab) return undefined
      const page = live(tab) ?? browser.wake(tab).page
      if (page.freezing?.isFrozen()) page.freezing.resume()
      return page
    },
    ownerOf,
    ...makeExtensionButtons(browser),
  }
}
