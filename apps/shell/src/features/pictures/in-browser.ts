/*
 * Wraps parts of the browser in small functions and hands them to makePictures. The active tab,
 * the shown profile and the bar's place are thus read at each call, not once at the start.
 */
import type { Cores } from "../../core/cores.ts"
import { barPlaceOf } from "../../core/window/bar-place.ts"
import { makePictures } from "./pictures.ts"

export const picturesOf = (
  browser: Pick<Cores, "desktop" | "downloads" | "now" | "profiles" | "runFork" | "storage" | "tabs" | "window">,
) =>
  makePictures({
    storage: browser.storage,
    desktop: browser.desktop,
    shownTab: () => browser.tabs.active(),
    shownProfile: () => browser.profiles.shown,
    samplesEdges: () => barPlaceOf(browser) === "TopBar",
    listFile: (path, owner) => browser.downloads.addFile(path, owner.private ? owner.id : null),
    now: browser.now,
    runFork: browser.runFork,
    publish: () => browser.window.publish(),
  })
