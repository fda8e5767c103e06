/*
 * Gathers what it passes to `makeMedia` from the browser's cores; shown tabs, icons and publishing
 * are wrapped in functions, so they are looked up at each call.
 */
import type { Cores } from "../../core/cores.ts"
import { makeMedia } from "./media.ts"

export const mediaOf = (browser: Pick<Cores, "engine" | "pictures" | "profiles" | "runFork" | "tabs" | "window">) =>
  makeMedia({
    canFloat: browser.engine.capabilities.pictureInPicture,
    tabs: browser.tabs.all,
    shownTabs: () => browser.tabs.shown(),
    iconOf: (tab) => browser.pictures.iconUrl(tab.favicon, tab.profile),
    runFork: browser.runFork,
    tearingDown: browser.window.tearingDown,
    publish: () => browser.window.publish(),
  })
