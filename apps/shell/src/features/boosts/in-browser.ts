/*
 * Hands over single functions taken from the browser's cores. The shown profile and page are
 * behind functions, so each use finds the current one.
 */
import type { Cores } from "../../core/cores.ts"
import { type BoostsOptions, makeBoosts } from "./boosts.ts"

export const boostsOf = (
  browser: Pick<Cores, "overlays" | "profiles" | "runFork" | "storage" | "tabs" | "window" | "write">,
  mods: BoostsOptions["mods"],
) =>
  makeBoosts({
    load: browser.storage.load,
    write: browser.write,
    runFork: browser.runFork,
    publish: browser.window.publish,
    closeOverlay: () => browser.overlays.close(),
    shownProfile: () => browser.profiles.shown,
    shownPage: () => browser.tabs.activePage(),
    mods,
  })
