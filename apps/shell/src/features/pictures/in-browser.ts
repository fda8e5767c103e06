import type { BrowserContext } from "../../core/context.ts"
import { makePictures } from "./pictures.ts"

export const picturesOf = (browser: BrowserContext) =>
  makePictures({
    storage: browser.storage,
    desktop: browser.desktop,
    shownTab: () => browser.shownTab(),
    shownProfile: () => browser.profile,
    samplesEdges: () => browser.prefs.addressBar === "TopBar",
    listFile: (path, owner) => browser.downloads.addFile(path, owner.private ? owner.id : null),
    now: browser.now,
    runFork: browser.runFork,
    publish: () => browser.publish(),
  })
