/*
 * Carries out what is decided for a page or its site: zoom, muting, permissions, clearing data,
 * sharing and waking. Several operations fall back to the active tab's page, and do nothing
 * without one. Permissions and site data go to the profile that ownerOf finds for the page; zoom
 * and muting change the page itself and then publish the window.
 */
import type { Page } from "@ferrune/engine"
import {
  type PermissionSetting,
  type SitePermission,
  type TabId,
  type ZoomDirection,
  zoomedFactor,
} from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../cores.ts"
import { originOf, withSetting } from "../profiles/site-permissions.ts"
import type { ProfileRecord } from "../state/records.ts"
import { live } from "./browser-model.ts"

/** What the user decides about the site of a page. */
export const makeSiteControls = (browser: Cores) => {
  // Goes from the page to its tab and from there to the profile. A page that belongs to no tab
  // counts for the shown profile, so there is always an owner.
  const ownerOf = (page: Page): ProfileRecord => {
    const id = browser.tabs.idOf(page)
    return (id !== undefined && browser.tabs.get(id)?.profile) || browser.profiles.shown
  }

  const zoom = (page: Page, direction: ZoomDirection) => page.setZoom(zoomedFactor(page.zoom(), direction))

  /** A page beside the active one has no place for the toast. */
  const tellZoom = (page: Page) => {
    browser.window.publish()
    // Rounded because the product can be off by a fraction: 1.1 * 100 is 110.00000000000001.
    if (page === browser.tabs.activePage()) browser.overlays.showZoom(Math.round(page.zoom() * 100))
  }

  const setSiteMuted = (page: Page, muted: boolean) => {
    page.setMuted(muted)
    browser.window.publish()
  }

  const clearSiteData = Effect.fn("Browser.clearSiteData")(function* (page: Page): Effect.fn.Return<void> {
    const origin = originOf(page.url())
    if (origin === null) return
    // The reload waits for the clearing. A failure is only logged, so the page reloads then too
    // and the caller gets no error.
    yield* ownerOf(page)
      .session.clearData(origin)
      .pipe(Effect.catchCause((cause) => Effect.logWarning("Could not clear the site's data", cause)))
    page.reload()
  })

  return {
    setSitePermission: (
      permission: SitePermission,
      setting: PermissionSetting,
      page: Page | undefined = browser.tabs.activePage(),
    ) => {
      const origin = page && originOf(page.url())
      if (!page || !origin) return
      const owner = ownerOf(page)
      browser.permissions.save(withSetting(owner.decisions, origin, permission, setting), owner)
    },
    // Shows no toast, unlike zoomShown.
    zoomSite: (direction: ZoomDirection, page: Page | undefined = browser.tabs.activePage()) => {
      if (!page) return
      zoom(page, direction)
      browser.window.publish()
    },
    zoomShown: (direction: ZoomDirection) => {
      const page = browser.tabs.activePage()
      if (!page) return
      zoom(page, direction)
      tellZoom(page)
    },
    tellZoom,
    setSiteMuted,
    toggleSiteMuted: () => {
      const page = browser.tabs.activePage()
      if (page) setSiteMuted(page, !page.isMuted())
    },
    toggleMuted: (id: TabId) => {
      const page = browser.tabs.pageOf(id)
      if (page) setSiteMuted(page, !page.isMuted())
    },
    clearSiteData,
    shareSite: (x: number, y: number) => {
      const page = browser.tabs.activePage()
      if (!page) return
      browser.overlays.close()
      browser.desktop.share(browser.window.host, page.url(), x, y)
    },
    wakePage: (id: TabId): Page | undefined => {
      // Only an unknown id gives undefined: a tab without a live page is woken, and a frozen page
      // is resumed before it is handed out.
      const tab = browser.tabs.get(id)
      if (!tab) return undefined
      const page = live(tab) ?? browser.tabs.wake(tab).page
      if (page.freezing?.isFrozen()) page.freezing.resume()
      return page
    },
    ownerOf,
  }
}
