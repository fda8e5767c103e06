/*
 * Starts the browser and provides it as a layer. makeBrowser makes the context, connects window,
 * documents, updates and certificates to it, and then loads the interface while the profiles
 * start. The profiles are restored once both are through, and only after that do sync, the
 * periodic jobs and the guards on quitting begin. Links from outside come last, when the main
 * window is up.
 */
import { forEachEvent } from "@ferrune/engine"
import { Effect, Fiber, Layer } from "effect"
import { IncomingLinks } from "../engine/desktop/incoming-links.ts"
import { servePictures } from "../features/pictures/served.ts"
import { SyncHost } from "../features/sync/sync-host.ts"
import { wireSync } from "../features/sync/sync-wiring.ts"
import { Browser, browserInterface } from "./browser-interface.ts"
import { shortcutsOf } from "./commands/keyboard.ts"
import { applicationMenu } from "./commands/menus/application-menu.ts"
import type { BrowserContext } from "./context.ts"
import { makeContext } from "./make-context.ts"
import { startPeriodicJobs } from "./periodic.ts"
import { restoreProfiles, startProfiles } from "./profiles/start-profiles.ts"
import { tellOfSavingTrouble } from "./saving-trouble.ts"
import { listenForSync, listenToDocuments } from "./state/channels.ts"
import { openArrivingLink } from "./tabs/arriving-links.ts"
import { followAppearance, followWindow, showWhenLoaded } from "./window/window-events.ts"

const OVERLAY_QUERY = { view: "overlay" }

const loadInterface = ({ ui, overlayView, uiHost }: BrowserContext) =>
  Effect.gen(function* () {
    // Neither view is loaded until both are ready; waiting for them at the same time costs only as
    // long as the slower one takes.
    yield* Effect.all([ui.ready, overlayView.ready], { concurrency: "unbounded" })
    uiHost.loadUi(ui)
    uiHost.loadUi(overlayView, OVERLAY_QUERY)
  })

const reportLostProcesses = ({ engine, usage, runFork }: BrowserContext) =>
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

const followUpdates = ({ updater, prefs, publish }: BrowserContext) =>
  Effect.acquireRelease(
    Effect.sync(() => {
      // The preference is set before the listener is added, so whatever this setting triggers at
      // once is not published from here. The listener goes away when the surrounding scope closes.
      updater.setBetaUpdates(prefs.betaUpdates)
      return updater.onChange(publish)
    }),
    (stop) => Effect.sync(stop),
  )

/** Opens the window and fills it, then starts what goes on in the background. */
const makeBrowser = Effect.gen(function* () {
  const { browser, settings } = yield* makeContext
  const links = yield* IncomingLinks

  servePictures(browser.pictures, browser.storage, browser.uiHost)
  browser.desktop.setAppMenu(() => applicationMenu(browser))
  listenToDocuments(browser)
  followWindow(browser)
  followAppearance(browser)
  yield* followUpdates(browser)
  yield* browser.engine.handleCertificates(browser.permissions)

  const shown = yield* Effect.forkScoped(showWhenLoaded(browser))
  // Runs beside the start of the profiles and is joined before they are restored, so the restoring
  // finds an interface that has been told to load.
  const loading = yield* Effect.forkScoped(loadInterface(browser))
  yield* startProfiles(browser, settings.profiles)
  browser.layout()
  yield* Fiber.join(loading)
  // Has to come before the sync is wired, which needs to know what was missing here.
  const sidebarsMissing = yield* restoreProfiles(browser)

  const sync = yield* wireSync(browser, { ...settings.readWhole, sidebarsMissing })
  listenForSync(browser, sync)
  startPeriodicJobs(browser, sync)
  reportLostProcesses(browser)
  browser.desktop.setShortcuts(shortcutsOf(browser))
  browser.desktop.guardQuit(browser.guardDownloads)
  browser.window.guardClose(browser.guardDownloads)
  browser.desktop.beforeQuit(browser.saveEverything)
  browser.runFork(browser.finishClearing)
  browser.usage.launched(browser.state)
  // The windows of links come up over the main one.
  yield* Fiber.join(shown)
  tellOfSavingTrouble(browser)
  // There may be no sync host at all, in which case nothing opens.
  if ((yield* SyncHost)?.openSettings) browser.overlays.open({ _tag: "Settings", section: "Profiles" })
  links.take(openArrivingLink(browser))
  return browserInterface(browser)
})

export const browserLayer = Layer.effect(Browser, makeBrowser)
