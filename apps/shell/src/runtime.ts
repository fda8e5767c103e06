import { join } from "node:path"
import { inspect } from "node:util"
import { Desktop, type Engine, type UiHost } from "@ferrune/engine"
import { Extensions, StoreClient } from "@ferrune/extensions"
import {
  type Application,
  type Chromium,
  drawOnReserve,
  type Launch,
  Pages,
  Sessions,
  Windows,
} from "@ferrune/platform"
import { Cause, Effect, Fiber, Layer } from "effect"
import { browserLayer } from "./browser.ts"
import { privateExtensionsRoot } from "./core/profiles/profile-files.ts"
import { ArchiveStore } from "./core/storage/archive-store.ts"
import { DiskReserve } from "./core/storage/disk.ts"
import { Storage } from "./core/storage/storage.ts"
import { pageEngine } from "./engine/choice.ts"
import { ChromiumPlatform } from "./engine/chromium/chromium-platform.ts"
import { addressesOf, IncomingLinks, listenForLinks } from "./engine/desktop/incoming-links.ts"
import { desktopLayer } from "./engine/desktop/native-desktop.ts"
import { quitWithoutAsking } from "./engine/desktop/quit-state.ts"
import { storeQuestion } from "./engine/extensions/store-pages.ts"
import { loadSecurityKeys } from "./engine/webauthn/load.ts"
import { Browser } from "./features/control/browser-interface.ts"
import { controlLayer } from "./features/control/control.ts"
import { Feedback } from "./features/feedback/feedback.ts"
import { syncHostLayer } from "./features/sync/native-sync-host.ts"
import { Updater } from "./features/updates/native-updater.ts"
import { Telemetry, telemetryExport } from "./features/usage/telemetry-service.ts"
import { catchStrays, logStrays } from "./process/failures.ts"
import { failToGoOn, failToStart } from "./process/fatal.ts"
import { removeLeftFolders } from "./process/private-folders.ts"
import { startQuitDeadline } from "./process/quit-deadline.ts"
import { noteRun } from "./process/run-log.ts"

const EXTENSION_STORE = process.env.FERRUNE_EXTENSION_STORE || "https://clients2.google.com/service/update2/crx"

export interface Started {
  readonly application: Application
  /** Mostly still starting: the browser is made meanwhile. */
  readonly chromium: Chromium
  readonly onLaunch: (listener: (launch: Launch) => void) => void
}

/** By way of a quit, which saves everything. */
const endWithoutChromium = (application: Application) => {
  application.on("willQuit", () => failToGoOn(application))
  quitWithoutAsking(application)
}

const platformLayer = ({ application, chromium }: Started) =>
  Layer.effect(
    ChromiumPlatform,
    Effect.map(Effect.promise(loadSecurityKeys), (keys) => {
      chromium.on("gone", (how) => noteRun(`lost Chromium, which ended with ${how}`))
      chromium.on("failed", () => endWithoutChromium(application))
      chromium.on("displayGone", () => quitWithoutAsking(application))
      const windows = new Windows(chromium)
      application.setWindows(windows)
      const pages = new Pages(windows)
      windows.on("link", (url) => {
        const inPrivate = pages.all.find(({ isShown, partition }) => isShown && !partition.startsWith("persist:"))
        // The user is in it, and what it leads to would know who they are elsewhere.
        if (inPrivate) inPrivate.openLink(url)
        else application.emit("launched", { arguments: [url], folder: process.cwd() })
      })
      const arriving = join(application.path("userData"), "Arriving Downloads")
      const sessions: Sessions = new Sessions(windows, pages, arriving, [
        storeQuestion((partition) => extensions.in(partition)),
        ...(keys ? [keys.questionOf((url) => sessions.certificates.isDistrusted(url))] : []),
      ])
      const extensions: Extensions = new Extensions(windows, pages, privateExtensionsRoot(application.path("userData")))
      const store = new StoreClient(EXTENSION_STORE, async () => {
        await chromium.ready
        return chromium.version
      })
      return { application, chromium, windows, pages, sessions, extensions, store, makeKeyRunner: keys?.makeRunner }
    }),
  )

const reserveLayer = Layer.effect(
  DiskReserve,
  Effect.map(
    ChromiumPlatform,
    ({ chromium }) =>
      (bytes: number) =>
        drawOnReserve(chromium.profileFolder, bytes),
  ),
)

const linksLayer = ({ onLaunch }: Started) =>
  IncomingLinks.layer(listenForLinks({ arguments: process.argv.slice(2), folder: process.cwd() }, onLaunch))

/** A start without a link to open means the window that is there. Once that closes, the browser ends. */
const followStarts = Layer.effectDiscard(
  Effect.gen(function* () {
    const { window } = yield* Browser
    const { application } = yield* ChromiumPlatform
    application.on("launched", (launch) => {
      if (addressesOf(launch).length === 0 && window.isVisible()) window.activate()
    })
    window.beforeClose(() => application.refuseLaunches())
  }),
)

const tidyUp = Layer.effectDiscard(Effect.forkScoped(removeLeftFolders))

/** Quitting waits until everything that runs has ended in order. */
const endWithApplication = (running: () => Fiber.Fiber<unknown, unknown>) =>
  Layer.effectDiscard(Effect.map(Desktop, ({ holdQuit }) => holdQuit(Effect.suspend(() => Fiber.interrupt(running())))))

/** Runs beside the browser, for as long as it does. */
type Addition = Layer.Layer<never, never, Browser | ChromiumPlatform | Engine | UiHost>

/** What shows pages. */
type EngineLayer = ReturnType<typeof pageEngine>

const compose = (
  started: Started,
  { addition = Layer.empty, engine = pageEngine(started.application.path("userData")) }: Parts,
  running: () => Fiber.Fiber<unknown, unknown>,
) =>
  Layer.mergeAll(logStrays, tidyUp, followStarts, endWithApplication(running), controlLayer, addition).pipe(
    Layer.provideMerge(browserLayer),
    Layer.provide(telemetryExport),
    Layer.provide(Layer.mergeAll(ArchiveStore.layer, Feedback.disabled, Updater.layer, Telemetry.layer)),
    Layer.provideMerge(Layer.provide(Storage.layer, reserveLayer)),
    Layer.provideMerge(Layer.mergeAll(engine, desktopLayer, syncHostLayer, linksLayer(started))),
    Layer.provideMerge(platformLayer(started)),
  )

/** What a test replaces, or adds. */
export interface Parts {
  readonly addition?: Addition
  readonly engine?: EngineLayer
}

/** Runs the browser until the process ends. */
export const run = (started: Started, parts: Parts = {}): void => {
  const { application, chromium } = started
  catchStrays()
  application.on("willQuit", startQuitDeadline)
  // A session that ends, or a terminal that closes, hangs up.
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) {
    process.on(signal, () => {
      noteRun(`got ${signal}`)
      if (startQuitDeadline()) quitWithoutAsking(application)
    })
  }
  chromium.ready.catch((cause) => {
    if (!application.isQuitting) failToStart(application, inspect(cause))
  })
  const running: Fiber.Fiber<unknown, unknown> = Effect.runFork(
    Layer.launch(compose(started, parts, () => running)).pipe(
      Effect.tapCause((cause) => {
        if (Cause.hasInterruptsOnly(cause)) return Effect.void
        return Effect.andThen(
          Effect.logError("Ferrune could not start", cause),
          Effect.sync(() => failToStart(application, Cause.pretty(cause))),
        )
      }),
    ),
  )
}
