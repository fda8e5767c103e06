import { Effect } from "effect"
import type { FeatureActions } from "../core/commands/actions/actions.ts"
import type { FeatureCommands } from "../core/commands/run.ts"
import type { Cores } from "../core/cores.ts"
import { joinFeatures } from "../core/feature.ts"
import { assistantOf } from "./assistant/in-browser.ts"
import { boostsOf } from "./boosts/in-browser.ts"
import { commandLineToolOf } from "./command-line-tool/in-browser.ts"
import { downloadsOf } from "./downloads/in-browser.ts"
import { feedbackOf } from "./feedback/in-browser.ts"
import { haptics } from "./haptics/in-browser.ts"
import { importsOf } from "./imports/in-browser.ts"
import { introOf } from "./intro/in-browser.ts"
import { liveFoldersOf } from "./live-folders/in-browser.ts"
import { mediaOf } from "./media/in-browser.ts"
import { modsOf } from "./mods/in-browser.ts"
import { offlinePagesOf } from "./offline-pages/in-browser.ts"
import { overlaysOf } from "./overlays/in-browser.ts"
import { pageEnginesOf } from "./page-engines/in-browser.ts"
import { permissionsOf } from "./permissions/in-browser.ts"
import { picturesOf } from "./pictures/in-browser.ts"
import { sidePanelsOf } from "./side-panels/in-browser.ts"
import { titledWindowsOf } from "./titled-windows/in-browser.ts"
import { updatesOf } from "./updates/in-browser.ts"
import { usageOf } from "./usage/in-browser.ts"
import { currentWorkspaceOf, workspaceOf } from "./workspace/in-browser.ts"

/** What the cores ask most, and the other features too. */
export const makeServices = (browser: Cores) => ({
  overlays: overlaysOf(browser),
  permissions: permissionsOf(browser),
  pictures: picturesOf(browser),
  media: mediaOf(browser),
  sidePanels: sidePanelsOf(browser),
})

export type Services = ReturnType<typeof makeServices>

/**
 * Everything that the browser does beside tabs, profiles and the window: a folder for each, and its line in the list. A
 * folder's `in-browser.ts` says what it needs of the browser.
 */
export const makeFeatures = Effect.fnUntraced(function* (browser: Cores, services: Services) {
  const pageEngines = yield* pageEnginesOf(browser)
  const downloads = yield* downloadsOf(browser)
  const imports = importsOf(browser)
  const mods = modsOf(browser, (profile) => boosts.updatePages(profile))
  const boosts = boostsOf(browser, mods.viewsOf)
  const titledWindows = titledWindowsOf(browser)
  const offlinePages = offlinePagesOf(browser, titledWindows)
  const currentWorkspace = currentWorkspaceOf(browser)
  const usage = yield* usageOf(browser)
  const features = joinFeatures([
    pageEngines,
    services.permissions,
    services.pictures,
    services.media,
    services.sidePanels,
    downloads,
    mods,
    liveFoldersOf(browser),
    boosts,
    imports,
    usage,
    yield* introOf(browser, imports.rescan),
    yield* haptics,
    titledWindows,
    workspaceOf(browser, currentWorkspace),
    assistantOf(browser, currentWorkspace, offlinePages, titledWindows),
    commandLineToolOf(browser),
    yield* feedbackOf(browser),
    yield* updatesOf(browser),
  ])
  return {
    // A command or an action that nobody carries out doesn't compile.
    features: features satisfies { readonly commands: FeatureCommands; readonly actions: FeatureActions },
    pageEngines,
    downloads,
    usage,
    mods,
    boosts,
    offlinePages,
  }
})

export type Features = Effect.Success<ReturnType<typeof makeFeatures>>
