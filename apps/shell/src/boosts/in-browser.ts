/*
 * Gives the boosts what they need of the browser, with the shown profile and page looked up anew
 * at each call, since the user may switch either.
 */
import { live } from "../browser/browser-model.ts"
import type { BrowserContext } from "../browser/context.ts"
import { makeBoosts } from "./boosts.ts"

export const boostsOf = (browser: BrowserContext) =>
  makeBoosts({
    load: browser.storage.load,
    write: browser.write,
    runFork: browser.runFork,
    publish: browser.publish,
    closeOverlay: browser.closeOverlay,
    shownProfile: () => browser.profile,
    shownPage: () => {
      // Without a shown tab its empty value is passed on, and `live` is not called.
      const tab = browser.shownTab()
      return tab && live(tab)
    },
    mods: () => [],
  })
