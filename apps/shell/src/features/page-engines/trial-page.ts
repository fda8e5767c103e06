/*
 * Works out whether the shown page may be offered in the other engine and packs the result into
 * the `engineTrial` part of the browser state. A page that isn't offered leaves both `origin` and
 * `siteEngine` null.
 */
import type { PageEngine } from "@ferrune/engine"
import { type BrowserState, DEFAULT_PROFILE_ID } from "@ferrune/protocol"
import type { Cores } from "../../core/cores.ts"
import { trialUrl } from "./site-engines.ts"

type Shown = Pick<Cores, "profiles" | "tabs">

/** The address of the shown page, if the other engine may show it too. */
export const trialPage = ({ profiles, tabs }: Shown, sameWindow: boolean): string | undefined => {
  const profile = profiles.shown
  const url = tabs.activePage()?.url() ?? ""
  // Unless `sameWindow` holds, only the profile with the default id qualifies; a private one never
  // does.
  const isOffered = !profile.private && (sameWindow || profile.id === DEFAULT_PROFILE_ID)
  return isOffered && trialUrl(url) ? url : undefined
}

export const trialState = (
  browser: Shown,
  sameWindow: boolean,
  current: PageEngine,
  siteEngine: (origin: string) => PageEngine,
): Pick<BrowserState, "engineTrial"> => {
  const page = trialPage(browser, sameWindow)
  const origin = page === undefined ? null : new URL(page).origin
  return { engineTrial: { current, sameWindow, origin, siteEngine: origin === null ? null : siteEngine(origin) } }
}
