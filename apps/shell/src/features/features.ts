import { Effect } from "effect"
import type { BrowserContext } from "../core/context.ts"
import { joinFeatures } from "../core/feature.ts"
import { assistantOf } from "./assistant/in-browser.ts"
import { boostsOf } from "./boosts/in-browser.ts"
import { commandLineToolOf } from "./command-line-tool/in-browser.ts"
import { downloadsOf } from "./downloads/in-browser.ts"
import { haptics } from "./haptics/in-browser.ts"
import { importsOf } from "./imports/in-browser.ts"
import { introOf } from "./intro/in-browser.ts"
import { liveFoldersOf } from "./live-folders/in-browser.ts"
import { localDeskOf } from "./local-desk/in-browser.ts"
import { mediaOf } from "./media/in-browser.ts"
import { modsOf } from "./mods/in-browser.ts"
import { offlinePagesOf } from "./offline-pages/in-browser.ts"
import { overlaysOf } from "./overlays/in-browser.ts"
import { permissionsOf } from "./permissions/in-browser.ts"
import { picturesOf } from "./pictures/in-browser.ts"
import { sidePanelsOf } from "./side-panels/in-browser.ts"
import { titledWindowsOf } from "./titled-windows/in-browser.ts"
import { usageOf } from "./usage/in-browser.ts"
import { currentWorkspaceOf, workspaceOf } from "./workspace/in-browser.ts"

/** What tabs, profiles and the window ask by name. The other features build on it too. */
export const makeServices = (browser: BrowserContext) => ({
  overlays: overlaysOf(browser),
  permissions: permissionsOf(browser),
  pictures: picturesOf(browser),
  media: mediaOf(browser),
  sidePanels: sidePanelsOf(browser),
})

/**
 * Everything that the browser does beside tabs, profiles and the window: a folder for each, and its line in the list. A
 * folder's `in-browser.ts` says what it needs of the browser.
 */
export const makeFeatures = Effect.fnUntraced(function* (browser: BrowserContext) {
  const downloads = yield* downloadsOf(browser)
  const imports = importsOf(browser)
  const mods = modsOf(browser, (profile) => boosts.updatePages(profile))
  const boosts = boostsOf(browser, mods.viewsOf)
  const titledWindows = titledWindowsOf(browser)
  const offlinePages = offlinePagesOf(browser, titledWindows)
  const currentWorkspace = currentWorkspaceOf(browser)
  const usage = yield* usageOf(browser)
  const features = joinFeatures([
    browser.pageEngines,
    browser.permissions,
    browser.pictures,
    browser.media,
    browser.sidePanels,
    downloads,
    mods,
    liveFoldersOf(browser),
    boosts,
    imports.chromium,
    imports.arc,
    imports.arcThemes,
    imports.stopping,
    usage,
    yield* introOf(browser, imports.rescan),
    yield* haptics,
    titledWindows,
    workspaceOf(browser, currentWorkspace),
    assistantOf(browser, currentWorkspace, { ...offlinePages, ...localDeskOf(browser, titledWindows) }),
    commandLineToolOf(browser),
  ])
  return { features, usage, downloads, mods, boosts, offlinePages }
})
