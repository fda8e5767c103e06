/*
 * Serves the case where the second engine is a separate browser: pages here keep using the one
 * engine, and addresses go out through open. The user can send a single page there, or mark a site
 * so that openedOutside sends its later addresses too. Marked sites live in memory and are told
 * apart by origin, so a subdomain counts as another site.
 */
import type { EngineTrialForm } from "@ferrune/engine"
import type { Cores } from "../../core/cores.ts"
import { oneEngine, type PageEngines } from "./page-engines.ts"
import { trialUrl } from "./site-engines.ts"
import { trialPage, trialState } from "./trial-page.ts"

type Trial = Exclude<EngineTrialForm, { readonly current: "Hybrid" }>

/** The other engine shows its pages in a browser of its own. */
export const makeHandOff = (
  browser: Pick<Cores, "engine" | "overlays" | "profiles" | "tabs" | "window">,
  { current, open }: Trial,
): PageEngines => {
  /** The origins that the user sent there, for as long as this browser runs. */
  const chromiumSites = new Set<string>()
  const pageToOffer = () => trialPage(browser, false)

  const openThere = (url: string) => {
    browser.overlays.closeIfShowing("Settings")
    browser.overlays.showToast(current === "WebKit" ? "OpeningChromium" : "OpeningWebKit")
    open(url)
  }

  return {
    ...oneEngine(() => browser.engine),
    openedOutside: (url) => {
      const origin = trialUrl(url)?.origin
      const profile = browser.profiles.shown
      // Addresses go out by themselves only from the WebKit browser's default profile, never from
      // a private one.
      if (current !== "WebKit" || profile.private || profile.id !== "default") return false
      if (origin === undefined || !chromiumSites.has(origin)) return false
      openThere(url)
      return true
    },
    state: () => trialState(browser, false, current, (origin) => (chromiumSites.has(origin) ? "Chromium" : "WebKit")),
    actions: {
      OpenInOtherEngine: () => {
        const page = pageToOffer()
        if (page !== undefined) openThere(page)
      },
      ToggleSiteEngine: () => {
        const page = pageToOffer()
        if (page === undefined || current === "Chromium") return
        const { origin } = new URL(page)
        // delete gives false when the origin wasn't marked, which makes this line a toggle.
        if (!chromiumSites.delete(origin)) chromiumSites.add(origin)
        browser.window.publish()
      },
    },
  }
}
