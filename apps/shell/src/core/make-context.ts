/*
 * Assembles the one `browser` object that the modules share, in stages. Settings, the main window
 * and the system's services come first, then variables, persistence, operations and services, then
 * page engines, and the features last. Each stage adds fields to the same object, so a module that
 * keeps a reference sees what is added later. While it is being made, though, a module may read
 * only what earlier stages have put there.
 */
import { Desktop, Engine, type HostWindow, type Page, UiHost, WindowHost } from "@ferrune/engine"
import { Cause, Clock, Effect, FiberSet, Semaphore } from "effect"
import { makeFeatures, makeServices } from "../features/features.ts"
import { Feedback } from "../features/feedback/feedback.ts"
import { pageEnginesOf } from "../features/page-engines/in-browser.ts"
import { Updater } from "../features/updates/native-updater.ts"
import { windowModeOf } from "../process/environment.ts"
import type { RunFork } from "../process/run-fork.ts"
import { makeCommands } from "./commands/commands.ts"
import type { BrowserContext } from "./context.ts"
import type { Operations } from "./operations.ts"
import { makeProfileKeeping } from "./profiles/profile-keeping.ts"
import { makeProfiles } from "./profiles/profiles.ts"
import { makeTabPersistence } from "./profiles/tab-persistence.ts"
import { makePreferences } from "./state/preferences.ts"
import { makePublishing } from "./state/publishing.ts"
import { loadSettings, type Settings } from "./state/settings.ts"
import { makeState } from "./state/state.ts"
import { variablesOf } from "./state/variables.ts"
import { ArchiveStore } from "./storage/archive-store.ts"
import { Storage } from "./storage/storage.ts"
import { makeTabRows } from "./tabs/sidebar/tab-rows.ts"
import { makeSiteControls } from "./tabs/site-controls.ts"
import { makeTabOperations } from "./tabs/tab-operations.ts"
import { makeAppIcon } from "./window/dock-icon.ts"
import { makeLayout } from "./window/layout.ts"
import { makeSecondaryWindows } from "./window/little/secondary-windows.ts"
import { MAIN_WINDOW_SIZE } from "./window/main-window-size.ts"
import { makeWindowShowing } from "./window/window-events.ts"

/**
 * The saved opacity decides translucency from the start: 1 gives an opaque window, 0.8 a
 * translucent one.
 */
const openMainWindow = (windows: WindowHost["Service"], { prefs }: Settings, drawsButtons: boolean): HostWindow =>
  windows.createWindow({
    size: MAIN_WINDOW_SIZE,
    minimumSize: { width: 720, height: 480 },
    buttons: process.platform === "darwin" ? { x: 18, y: 18 } : undefined,
    translucent: prefs.windowOpacity < 1,
    drawsButtons,
  })

/**
 * Interruption is how background work ends when its scope closes, so a cause of nothing but
 * interrupts is not logged.
 */
const logFailure = (cause: Cause.Cause<unknown>) =>
  Cause.hasInterruptsOnly(cause) ? Effect.void : Effect.logError("Background work failed", cause)

/** Nobody waits for background work, so nobody else would hear that it failed. */
const makeRunner = Effect.map(
  FiberSet.makeRuntime<never>(),
  (run): RunFork =>
    (task) =>
      run(Effect.tapCause(task, logFailure)),
)

/** Everything that the modules build on, before there are any operations. */
const makeSurroundings = Effect.gen(function* () {
  const [engine, windows, uiHost, desktop] = yield* Effect.all([Engine, WindowHost, UiHost, Desktop])
  const userData = desktop.path("userData")
  // Outside macOS the interface draws the buttons in any case. On macOS it does so only in an
  // unpackaged build with the variable set to "1".
  const drawnButtons = process.platform !== "darwin" || (!desktop.isPackaged && process.env.VESK_DRAWN_BUTTONS === "1")
  // Settings must be loaded before the window opens, which takes its translucency from them.
  const settings = yield* loadSettings(userData, drawnButtons)
  const window = openMainWindow(windows, settings, drawnButtons)
  const [ui, overlayView] = [uiHost.createUiView(), uiHost.createUiView("overlay")]
  window.addView(ui)
  window.addView(overlayView, 0)
  // The clock is fetched once here, so that `now` can be a plain synchronous function.
  const clock = yield* Clock.Clock
  return {
    settings,
    engine,
    windows,
    uiHost,
    desktop,
    userData,
    drawnButtons,
    window,
    ui,
    overlayView,
    windowMode: yield* windowModeOf(process.env),
    storage: yield* Storage,
    archives: yield* ArchiveStore,
    feedback: yield* Feedback,
    updater: yield* Updater,
    scope: yield* Effect.scope,
    runFork: yield* makeRunner,
    profileStarts: yield* Semaphore.make(1),
    now: () => clock.currentTimeMillisUnsafe(),
  }
})

/**
 * Every maker runs at once, before any operation is on `browser`, so makers may call each other's
 * operations only from within their own functions. Should two return the same name, the later
 * spread wins.
 */
const makeOperations = (browser: BrowserContext): Operations => ({
  ...makePreferences(browser),
  ...makePublishing(browser),
  ...makeState(browser),
  ...makeTabRows(browser),
  ...makeTabOperations(browser),
  ...makeSecondaryWindows(browser),
  ...makeLayout(browser),
  ...makeSiteControls(browser),
  ...makeProfiles(browser),
  ...makeAppIcon(browser),
  ...makeProfileKeeping(browser),
  ...makeWindowShowing(browser),
  ...makeCommands(browser),
})

/** The context of the Browser's modules; a profile is shown once the profiles have started. */
export const makeContext = Effect.gen(function* () {
  // `settings` is split off because it is handed back beside the context and is no field of it.
  const { settings, ...surroundings } = yield* makeSurroundings
  // The cast promises more than is there: operations, services and features are still undefined
  // until the assignments below.
  const browser = Object.assign({} as BrowserContext, variablesOf(settings), surroundings)
  // Both functions read `browser` when called. The features are asked last, so the two main
  // documents and the toolbars are recognised without them.
  Object.assign(browser, {
    tearingDown: () => browser.windowClosing || browser.window.isDestroyed(),
    isUiPage: (page: Page) =>
      page === browser.ui.page ||
      page === browser.overlayView.page ||
      browser.razaziVavs.values().some(({ toolbar }) => toolbar.page === page) ||
      browser.features.documents().some((document) => document.page === page),
  } satisfies Partial<BrowserContext>)
  // Persistence is made before the operations exist, so it gets functions that look them up when
  // called. `tabs` can be passed directly, as that map is never replaced, while `profiles` and
  // `groups` are fields that get new arrays.
  const persistence = yield* makeTabPersistence({
    profiles: () => browser.profiles,
    tabs: browser.tabs,
    tearingDown: () => browser.tearingDown(),
    foundSnapshots: (dir, names) => browser.pictures.snapshots.found(dir, names),
    groupOf: (id) => browser.groupOf(id),
    groups: () => browser.groups,
    setGroups: (groups) => {
      browser.groups = groups
    },
    addTabs: (...tabs) => browser.addTabs(...tabs),
  })
  // The arguments are evaluated before anything is assigned, so `makeOperations` and
  // `makeServices` find neither `persistence` nor each other's results on `browser` while they
  // run.
  Object.assign(browser, { persistence }, makeOperations(browser), makeServices(browser))
  // Page engines get an assignment of their own, after the operations and before the features, so
  // `makeFeatures` can already read them.
  Object.assign(browser, { pageEngines: yield* pageEnginesOf(browser) })
  return { browser: Object.assign(browser, yield* makeFeatures(browser)), settings }
})
