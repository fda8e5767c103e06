import type { BrowserContext } from "../../core/context.ts"
import { live } from "../../core/tabs/browser-model.ts"
import { type BoostsOptions, makeBoosts } from "./boosts.ts"

export const boostsOf = (browser: BrowserContext, mods: BoostsOptions["mods"]) =>
  makeBoosts({
    load: browser.storage.load,
    write: browser.write,
    runFork: browser.runFork,
    publish: browser.publish,
    closeOverlay: browser.overlays.close,
    shownProfile: () => browser.profile,
    shownPage: () => {
      const tab = browser.shownTab()
      return tab && live(tab)
    },
    mods,
  })
