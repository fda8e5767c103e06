/*
 * Gathers what the interface shows about the current tab: its site, a permission request and a
 * sign-in request. It only reads, from the page, its owner's record and the queues of requests.
 * The site needs a live page, while the requests are found by tab id and need only a tab.
 */
import type { Page } from "@ferrune/engine"
import {
  type BrowserState,
  boostFor,
  boostHostFor,
  type PermissionPrompt,
  type SignInPrompt,
  type Site,
  type TabId,
} from "@ferrune/protocol"
import { originOf, permissionsFor, undecided } from "../pages/site-permissions.ts"
import { live } from "./browser-model.ts"
import type { BrowserContext } from "./context.ts"

/**
 * Zoom goes out as a whole percentage, so a factor of 1.1 becomes 110. When siteCapture is null,
 * the capture key is left out, not set to null.
 */
const siteOf = (browser: BrowserContext, page: Page): Site => {
  const { decisions, boosts } = browser.ownerOf(page)
  const url = page.url()
  const origin = originOf(url)
  return {
    origin,
    permissions: permissionsFor(decisions, origin),
    muted: page.isMuted(),
    zoom: Math.round(page.zoom() * 100),
    boostHost: boostHostFor(url),
    boost: boostFor(boosts, url) ?? null,
    ...(browser.siteCapture === null ? {} : { capture: browser.siteCapture }),
  }
}

const promptOf = ({ prompts, profile }: BrowserContext, tab: TabId): PermissionPrompt | null => {
  // Only the tab's first request goes into the state.
  const request = prompts.first(tab)
  if (request === undefined) return null
  const { id, origin, embedder, permissions, link } = request
  // Grants for one time are held by prompts, not in the profile's decisions, so undecided is given
  // both.
  const granted = (permission: (typeof permissions)[number]) => prompts.grantedOnce(tab, origin, permission)
  return { id, origin, embedder, permissions: undecided(profile.decisions, origin, permissions, granted), link }
}

const signInOf = ({ signIns }: BrowserContext, tab: TabId): SignInPrompt | null => {
  const request = signIns.first(tab)
  return request === undefined
    ? null
    : { id: request.id, host: request.host, realm: request.realm, proxy: request.proxy }
}

/** The shown page, and what it asks. */
export const pageStateOf = (browser: BrowserContext): Pick<BrowserState, "site" | "prompt" | "signIn"> => {
  const tab = browser.shownTab()
  const page = tab && live(tab)
  return {
    site: page ? siteOf(browser, page) : null,
    prompt: tab ? promptOf(browser, tab.id) : null,
    signIn: tab ? signInOf(browser, tab.id) : null,
  }
}
