import type { Cores } from "../../core/cores.ts"
import { makePictures, type PicturesOptions } from "./pictures.ts"

export const picturesOf = (
  browser: Pick<Cores, "desktop" | "now" | "profiles" | "runFork" | "storage" | "tabs" | "window">,
  listFile: PicturesOptions["listFile"],
) =>
  makePictures({
    storage: browser.storage,
    desktop: browser.desktop,
    shownTab: () => browser.tabs.active(),
    shownProfile: () => browser.profiles.shown,
    samplesEdges: () => browser.window.prefs.addressBar === "TopBar",
    listFile,
    now: browser.now,
    runFork: browser.runFork,
    publish: () => browser.window.publish(),
  })
