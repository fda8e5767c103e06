import type { BrowserContext } from "../../core/context.ts"
import { shownTabs } from "../../core/tabs/shown-tabs.ts"
import { makeMedia } from "./media.ts"

export const mediaOf = (browser: BrowserContext) =>
  makeMedia({
    canFloat: browser.engine.capabilities.pictureInPicture,
    tabs: browser.tabs,
    shownTabs: () => shownTabs(browser),
    iconOf: (tab) => browser.pictures.iconUrl(tab.favicon, tab.profile),
    runFork: browser.runFork,
    tearingDown: browser.tearingDown,
    publish: () => browser.publish(),
  })
