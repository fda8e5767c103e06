/*
 * Builds the browser's features from its cores and joins them into one set of commands and
 * actions. The services are made beforehand and passed in; all but the overlays join the list as
 * well. Some features are made before the list because others need them or because callers get
 * them by themselves, the rest are made in their place in it. The effects that are yielded run one
 * after the other, and one that fails ends the whole making.
 */
import { Effect } from "effect"
import type { FeatureActions } from "../core/commands/actions/actions.ts"
import type { FeatureCommands } from "../core/commands/run.ts"
import type { Cores } from "../core/cores.ts"
import { joinFeatures } from "../core/feature.ts"
import { assistantOf } from "./assistant/in-browser.ts"
import { makeBoosts } from "./boosts/boosts.ts"
import { commandLineToolOf } from "./command-line-tool/in-browser.ts"
import { downloadsOf } from "./downloads/in-browser.ts"
import { feedbackOf } from "./feedback/in-browser.ts"
import { makeHaptics } from "./haptics/haptics.ts"
import { importsOf } from "./imports/in-browser.ts"
import { introOf } from "./intro/in-browser.ts"
import { liveFoldersOf } from "./live-folders/in-browser.ts"
import { makeMedia } from "./media/media.ts"
import { modsOf } from "./mods/in-browser.ts"
import { makeOfflinePages } from "./offline-pages/offline-pages.ts"
import { makeOverlays } from "./overlays/overlays.ts"
import { pageEnginesOf } from "./page-engines/in-browser.ts"
import { makePermissions } from "./permissions/permissions.ts"
import { makePictures } from "./pictures/pictures.ts"
import { makeSidePanels } from "./side-panels/side-panels.ts"
import { makeTitledWindows } from "./titled-windows/titled-windows.ts"
import { updatesOf } from "./updates/in-browser.ts"
import { makeUsage } from "./usage/usage.ts"
import { currentWorkspaceOf, workspaceOf } from "./workspace/in-browser.ts"

/** What the cores ask most, and the other features too. */
export const makeServices = (browser: Cores) => ({
  overlays: makeOverlays(browser),
  permissions: makePermissions(browser),
  pictures: makePictures(browser),
  media: makeMedia(browser),
  sidePanels: makeSidePanels(browser),
})

export type Services = ReturnType<typeof makeServices>

/**
 * Everything that the browser does beside tabs, profiles and the window: a folder for each, and its line in the list.
 */
export const makeFeatures = Effect.fnUntraced(function* (browser: Cores, services: Services) {
  // Yielded factories may need services from their surroundings or fail, and both show in the type
  // of makeFeatures.
  const pageEngines = yield* pageEnginesOf(browser)
  const downloads = yield* downloadsOf(browser)
  const imports = importsOf(browser)
  // Mods and boosts need each other. The arrow puts off reading `boosts`, which is declared on the
  // next line, until a profile's pages are to be updated. Calling it while modsOf still runs would
  // throw a ReferenceError.
  const mods = modsOf(browser, (profile) => boosts.updatePages(profile))
  const boosts = makeBoosts(browser, mods.viewsOf)
  // One instance serves the offline pages, the assistant and the list, so it has to be made before
  // them.
  const titledWindows = makeTitledWindows(browser)
  const offlinePages = makeOfflinePages(browser, titledWindows)
  const currentWorkspace = currentWorkspaceOf(browser)
  const usage = yield* makeUsage(browser)
  // The intro gets the imports' rescan, so the imports come first.
  const intro = yield* introOf(browser, imports.rescan)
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
    intro,
    yield* makeHaptics(),
    titledWindows,
    workspaceOf(browser, currentWorkspace),
    assistantOf(browser, currentWorkspace, offlinePages, titledWindows),
    commandLineToolOf(browser),
    yield* feedbackOf(browser),
    yield* updatesOf(browser),
  ])
  // The offline pages are not in the joined list: callers reach them only through this object.
  return {
    // A command or an action that no feature carries out doesn't compile.
    features: features satisfies { readonly commands: FeatureCommands; readonly actions: FeatureActions },
    pageEngines,
    downloads,
    usage,
    intro,
    mods,
    boosts,
    offlinePages,
  }
})

export type Features = Effect.Success<ReturnType<typeof makeFeatures>>
