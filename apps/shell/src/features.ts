import { join } from "node:path"
import { Effect } from "effect"
import { makeBoosts } from "./boosts/boosts.ts"
import { live } from "./browser/browser-model.ts"
import type { BrowserContext } from "./browser/context.ts"
import { wireImports } from "./browser/import-wiring.ts"
import { shownTabs } from "./browser/shown-tabs.ts"
import { makeDownloads } from "./downloads/downloads.ts"
import { joinFeatures } from "./feature.ts"
import { makeHaptics } from "./haptics/haptics.ts"
import { makeMedia } from "./media/media.ts"
import { makeOfflinePages } from "./offline-pages/offline-pages.ts"
import { PAGE_DIGESTS } from "./offline-pages/page-digests.ts"
import { PAGES_FOLDER } from "./offline-pages/pages-folder.ts"

const downloadsOf = (browser: BrowserContext) =>
  makeDownloads({
    window: browser.window,
    onChange: browser.publish,
    admission: (page) => (page && browser.drivenOrOpenedByDriven(page) ? browser.admitDownload?.(page) : undefined),
    closeOverlay: browser.closeOverlay,
    listPage: () => browser.overlayView.page,
    sessionOf: (id) => (id === undefined ? browser.profile : browser.profileOf(id))?.session,
  })

export const mediaOf = (browser: BrowserContext) =>
  makeMedia({
    canFloat: browser.engine.capabilities.pictureInPicture,
    tabs: browser.tabs,
    shownTabs: () => shownTabs(browser),
    iconOf: (tab) => browser.iconUrl(tab.favicon, tab.profile),
    runFork: browser.runFork,
    tearingDown: browser.tearingDown,
    publish: () => browser.publish(),
  })

const boostsOf = (browser: BrowserContext) =>
  makeBoosts({
    load: browser.storage.load,
    write: browser.write,
    runFork: browser.runFork,
    publish: browser.publish,
    closeOverlay: browser.closeOverlay,
    shownProfile: () => browser.profile,
    shownPage: () => {
      const tab = browser.shownTab()
      return tab && live(tab)
    },
    mods: () => [],
  })

/**
 * Everything that the browser does beside tabs, profiles and the window: a folder for each, and its line in the list.
 * What the core asks of a feature by name stands beside the list.
 */
export const makeFeatures = Effect.fnUntraced(function* (browser: BrowserContext) {
  const downloads = yield* downloadsOf(browser)
  const media = mediaOf(browser)
  const imports = wireImports(browser)
  const features = joinFeatures([
    downloads,
    media,
    boostsOf(browser),
    imports.chromium,
    imports.arc,
    imports.arcThemes,
    yield* makeHaptics(process.platform, join(import.meta.dirname, "haptics", "haptics")),
    makeOfflinePages(browser.uiHost, { folder: PAGES_FOLDER, digests: PAGE_DIGESTS }),
  ])
  return { features, downloads, media }
})
