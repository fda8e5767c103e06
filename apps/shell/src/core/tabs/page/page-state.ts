/*
 * Describes the site in the active tab for the published state, or gives null when that tab has no
 * live page. The page's address selects the permissions and the boost from the decisions and
 * boosts of the page's owner.
 */
import type { Page } from "@ferrune/engine"
import { type BrowserState, boostFor, boostHostFor, type Site } from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import { originOf, permissionsFor } from "../../profiles/site-permissions.ts"

/**
 * Zoom is published as a whole percentage: a factor of 1.1 times 100 is 110.00000000000001 and
 * rounds to 110.
 */
const siteOf = (browser: Cores, page: Page): Site => {
  const { decisions, boosts } = browser.tabs.ownerOf(page)
  const url = page.url()
  const capture = browser.pictures.lastCapture()
  const origin = originOf(url)
  return {
    origin,
    permissions: permissionsFor(decisions, origin),
    muted: page.isMuted(),
    zoom: Math.round(page.zoom() * 100),
    boostHost: boostHostFor(url),
    boost: boostFor(boosts, url) ?? null,
    ...(capture !== null && { capture }),
  }
}

export const siteStateOf = (browser: Cores): Pick<BrowserState, "site"> => {
  const page = browser.tabs.activePage()
  return { site: page ? siteOf(browser, page) : null }
}
