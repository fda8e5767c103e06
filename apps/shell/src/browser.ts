/*
 * Starts the browser as one Effect and offers it as a layer. Surroundings and settings are read
 * first, as the native window depends on them; the cores, services and features are then built
 * around that window. After the listeners are attached, the interface loads while the profiles
 * start, and once both are done the profiles are restored. Sync, periodic jobs, shortcuts and quit
 * guards build on that, and links from outside are taken last. Moving a step can leave a later one
 * without what it reads.
 */
import { forEachEvent } from "@ferrune/engine"
import { Effect, Fiber, Layer } from "effect"
import { openArrivingLink } from "./arriving-links.ts"
import { shortcutsOf } from "./core/commands/keyboard.ts"
import { applicationMenu } from "./core/commands/menus/application-menu.ts"
import { type Cores, makeCores } from "./core/cores.ts"
import { restoreProfiles, startProfiles } from "./core/profiles/start-profiles.ts"
import { tellOfSavingTrouble } from "./core/saving-trouble.ts"
import { listenToDocuments } from "./core/state/channels.ts"
import { loadSettings } from "./core/state/settings.ts"
import { makeSurroundings } from "./core/surroundings.ts"
import { keepAgentsInSight } from "./core/window/agent-notice.ts"
import { drawsButtons, openNativeWindow } from "./core/window/native-window.ts"
import { followAppearance, followWindow, showWhenLoaded } from "./core/window/window-events.ts"
import { IncomingLinks } from "./engine/desktop/incoming-links.ts"
import { Browser, browserInterface } from "./features/control/browser-interface.ts"
import { type Features, makeFeatures, makeServices } from "./features/features.ts"
import { servePictures } from "./features/pictures/served.ts"
import { SyncHost } from "./features/sync/sync-host.ts"
import { listenForSync, wireSync } from "./features/sync/sync-wiring.ts"
import { startPeriodicJobs } from "./periodic.ts"

const OVERLAY_QUERY = { view: "overlay" }

/**
 * Waits for both views side by side, and loads neither before both are ready. The query tells the
 * overlay's document apart from the main one.
 */
const loadInterface = ({ uiHost, window: { ui, overlayView } }: Cores) =>
  Effect.gen(function* () {
    yield* Effect.all([ui.ready, overlayView.ready], { concurrency: "unbounded" })
    uiHost.loadUi(ui)
    uiHost.loadUi(overlayView, OVERLAY_QUERY)
  })

/**
 * Follows the engine's events in a fiber of its own, so the start goes on. Each lost process is
 * both reported to `usage` and logged.
 */
const reportLostProcesses = ({ engine, runFork }: Cores, { usage }: Features) =>
  runFork(
    forEachEvent(
      engine.processesGone,
      ({ process, reason }) => {
        usage.lostProcess(process, reason)
        return Effect.logWarning(`A ${process} process went: ${reason}`)
      },
      "A process going",
    ),
  )

/** Opens the window and fills it, then starts what goes on in the background. */
const makeBrowser = Effect.gen(function* () {
  const surroundings = yield* makeSurroundings
  const drawnButtons = drawsButtons(surroundings.desktop)
  const settings = yield* loadSettings(surroundings.userData, drawnButtons)
  const native = yield* openNativeWindow(settings.prefs, drawnButtons)
  // The cores need the services and features, which are themselves made from the cores. Functions
  // break the circle, but they may be called only after the two constants below are set; a call
  // from within `makeCores` would throw.
  const browser = makeCores(
    surroundings,
    settings,
    native,
    () => services,
    () => features,
  )
  const services = makeServices(browser)
  const features = yield* makeFeatures(browser, services)
  const links = yield* IncomingLinks

  servePictures(services.pictures, browser.storage, browser.uiHost)
  browser.desktop.setAppMenu(() => applicationMenu(browser))
  listenToDocuments(browser)
  followWindow(browser)
  followAppearance(browser)
  keepAgentsInSight(browser)
  yield* browser.engine.handleCertificates(services.permissions)

  // Forked, so that the start goes on while it waits; it is joined further down, before links are
  // taken.
  const shown = yield* Effect.forkScoped(showWhenLoaded(browser))
  const loading = yield* Effect.forkScoped(loadInterface(browser))
  yield* startProfiles(browser, settings.profiles)
  browser.window.layout()
  // The profiles are restored only after the interface was loaded into its views.
  yield* Fiber.join(loading)
  // The result goes into `wireSync` below, together with what was noted as the settings were read.
  const sidebarsMissing = yield* restoreProfiles(browser)

  const sync = yield* wireSync(browser, { ...settings.readWhole, sidebarsMissing })
  listenForSync(browser, sync)
  startPeriodicJobs(browser, sync)
  reportLostProcesses(browser, features)
  browser.desktop.setShortcuts(shortcutsOf(browser))
  // Both ways out, quitting and closing the window, get the same guards, so neither gets past the
  // downloads or the pages.
  for (const guard of [browser.commands.guardDownloads, browser.commands.guardPages]) {
    browser.desktop.guardQuit(guard)
    browser.window.host.guardClose(guard)
  }
  browser.desktop.beforeQuit(browser.profiles.saveEverything)
  browser.runFork(browser.profiles.finishClearing)
  features.usage.launched(browser.window.state)
  // The windows of links come up over the main one.
  yield* Fiber.join(shown)
  tellOfSavingTrouble(browser)
  const isFirstStart = browser.overlays.shown?._tag === "Intro"
  // At a first start the introduction is already open, and the settings must not take its place.
  if ((yield* SyncHost)?.openSettings && !isFirstStart) browser.overlays.open({ _tag: "Settings", section: "Profiles" })
  const openLink = openArrivingLink(browser, features.offlinePages)
  // What this very start is to open waits for the welcome; later ones come from a user who is elsewhere.
  let isStarting = true
  // The flag is read for each address as it arrives. Those handed over before `take` returns still
  // find it true and wait for the introduction; those that come afterwards open at once.
  links.take((address) => (isStarting ? features.intro.whenOver(() => openLink(address)) : openLink(address)))
  isStarting = false
  return browserInterface(browser, { ...services, ...features })
})

export const browserLayer = Layer.effect(Browser, makeBrowser)
