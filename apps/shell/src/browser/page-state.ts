import type { Page } from "@ferrune/engine"
import {
  type BrowserState,
  boostFor,
  boostHostOf,
  isBoostableHost,
  type NowPlaying,
  type PermissionPrompt,
  type SignInPrompt,
  type Site,
  type TabId,
} from "@ferrune/protocol"
import { isWebLink } from "../pages/link-sites.ts"
import { nowPlayingOf, playingTabs } from "../pages/now-playing.ts"
import { originOf, permissionsFor, undecided } from "../pages/site-permissions.ts"
import { live, titleOf, urlOf } from "./browser-model.ts"
import type { BrowserContext } from "./context.ts"
import type { TabRecord } from "./records.ts"
import { shownTabs } from "./shown-tabs.ts"

const MAX_ARTWORK_LENGTH = 4096

const boostHostFor = (url: string) => {
  const host = boostHostOf(url)
  return host !== null && isBoostableHost(host) ? host : null
}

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
  const request = prompts.first(tab)
  if (request === undefined) return null
  const { id, origin, embedder, permissions, link } = request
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

/** The interface loads it itself, and has our own schemes under reserved hosts. */
const keptArtwork = (address: string) =>
  address.length <= MAX_ARTWORK_LENGTH && isWebLink(address) && !new URL(address).hostname.endsWith(".invalid")
    ? address
    : null

const playerOf = (browser: BrowserContext, tab: TabRecord, page: Page) => ({
  id: tab.id,
  title: titleOf(tab),
  url: urlOf(tab),
  favicon: browser.iconUrl(tab.favicon, tab.profile),
  audible: page.isAudible(),
  muted: page.isMuted(),
  heardAt: tab.heardAt,
  media: tab.media,
})

export const nowPlaying = (browser: BrowserContext): ReadonlyArray<NowPlaying> => {
  const players = [...browser.tabs.values()].flatMap((tab) => {
    const page = tab.heardAt === null ? undefined : live(tab)
    return page ? [playerOf(browser, tab, page)] : []
  })
  if (players.length === 0) return []
  const shown = new Set(shownTabs(browser).map(({ id }) => id))
  return playingTabs(players, shown).map((player) => nowPlayingOf(player, keptArtwork))
}
