// Runs the whole browser in a process of its own, and does what the test's process asks of it.

import { inspect } from "node:util"
import { setFlagsFromString } from "node:v8"
import { runInNewContext } from "node:vm"
import { Engine, UiHost } from "@ferrune/engine"
import { TabId } from "@ferrune/protocol"
import { Effect, Layer } from "effect"
import { ChromiumPlatform } from "../apps/shell/src/engine/chromium/chromium-platform.ts"
import { partitionOf } from "../apps/shell/src/engine/chromium/partition.ts"
import { Browser } from "../apps/shell/src/features/control/browser-interface.ts"
import { start } from "../apps/shell/src/start.ts"
import { helper } from "../packages/platform/src/chromium/helper-extension.ts"
import type { DevTools, DevToolsSession } from "../packages/platform/src/devtools.ts"
import type { HostDocument } from "../packages/platform/src/host/host-document.ts"
import { resultOf } from "../packages/platform/src/page/frames/frame-worlds.ts"
import { makeTimeSkippable } from "./skipped-time.ts"

export type Request =
  | { readonly _tag: "State" }
  | { readonly _tag: "Capabilities" }
  /** Answers every address of a scheme with this document. */
  | { readonly _tag: "Serve"; readonly scheme: string; readonly html: string; readonly headers: Record<string, string> }
  /** The addresses that were answered so. */
  | { readonly _tag: "Served" }
  /** Answers every document of a site with this one. */
  | { readonly _tag: "StandInFor"; readonly origin: string; readonly html: string }
  | { readonly _tag: "SkipTime"; readonly milliseconds: number }
  /** What the main process has heard of the main window, which changes before that. */
  | { readonly _tag: "WindowState" }
  /** What the main process holds once its garbage is collected. */
  | { readonly _tag: "Memory" }
  /** Runs code in the main interface document, or in the overlay's. */
  | { readonly _tag: "RunInInterface"; readonly code: string; readonly overlay: boolean }
  | { readonly _tag: "RunInPage"; readonly tab: string; readonly code: string; readonly userGesture?: boolean }
  /** Opens a tab as an agent does, and from then on admits no download of agents. */
  | { readonly _tag: "OpenAsAgent"; readonly url: string }
  | { readonly _tag: "RefusedDownloads" }
  /** A key that the helper extension took, as it takes a real one. */
  | { readonly _tag: "HelperKey"; readonly keys: string }
  /** Clicks every notification that is on the screen. */
  | { readonly _tag: "ClickNotifications" }
  /** As "Block all notifications" in the menu of one does. */
  | { readonly _tag: "BlockNotifications" }
  /** What the code gives in the host document of each window beside the main one. */
  | { readonly _tag: "RunInOtherWindows"; readonly code: string }
  /** The keys of an extension's command went down. */
  | { readonly _tag: "ExtensionKey"; readonly id: string; readonly command: string }
  /** Runs code in an extension's worker, which has to be awake. */
  | { readonly _tag: "RunInWorker"; readonly name: string; readonly code: string }
  /** What the user chooses when the main window next asks for a file. */
  | { readonly _tag: "ChooseFile"; readonly path: string }
  /** Real input, as the window gets it from the system; the main one is the first. */
  | { readonly _tag: "Input"; readonly method: string; readonly parameters: object; readonly window?: number }

interface Envelope {
  readonly id: number
  readonly request: Request
}

export type Answer = { readonly id: number; readonly value: unknown } | { readonly id: number; readonly error: string }

const refusedDownloads: Array<string> = []
const served: Array<string> = []
const skipTime = makeTimeSkippable()

const keptMemory = (): NodeJS.MemoryUsage => {
  setFlagsFromString("--expose-gc")
  const collect = runInNewContext("gc") as (options: object) => void
  // Also gives the emptied pages back to the system.
  collect({ type: "major", flavor: "last-resort" })
  return process.memoryUsage()
}

const chooseNext = async (session: DevToolsSession, path: string): Promise<void> => {
  const stop = session.on("Page.fileChooserOpened", ({ backendNodeId }) => {
    stop()
    void session.send("DOM.setFileInputFiles", { files: [path], ...(backendNodeId && { backendNodeId }) })
  })
  await session.send("Page.setInterceptFileChooserDialog", { enabled: true })
}

/** Nothing before the window's document has loaded: a look into the blank one would leave it without its scripts. */
const runInHost = async (session: DevToolsSession, expression: string): Promise<unknown> => {
  const { frameTree } = await session.send("Page.getFrameTree")
  if (!frameTree.childFrames?.every(({ frame }) => frame.url.includes("/index.html"))) return undefined
  const { result } = await session.send("Runtime.evaluate", { expression, returnByValue: true, awaitPromise: true })
  return result.value as unknown
}

const runInWorker = async (devtools: DevTools, name: string, code: string): Promise<unknown> => {
  const { targetInfos } = await devtools.browser.send("Target.getTargets", { filter: [{ type: "service_worker" }] })
  for (const { targetId } of targetInfos) {
    const worker = await devtools.attach(targetId)
    const isIt = `chrome.runtime.getManifest().name === ${JSON.stringify(name)}`
    const expression = `(async () => ${isIt} ? { value: await (${code}) } : null)()`
    const answer = await worker.send("Runtime.evaluate", { expression, awaitPromise: true, returnByValue: true })
    await worker.detach()
    const found = resultOf(answer).value as { readonly value: unknown } | null
    if (found) return found.value
  }
  throw new Error(`${name} has no worker`)
}

/** An endless animation takes a third of a processor wherever the processor draws. Pages keep theirs. */
const calm = ({ session }: HostDocument) =>
  session.send("Emulation.setEmulatedMedia", { features: [{ name: "prefers-reduced-motion", value: "reduce" }] })

const addition = Layer.effectDiscard(
  Effect.gen(function* () {
    const browser = yield* Browser
    const { windows, pages, extensions } = yield* ChromiumPlatform
    const { serveUi } = yield* UiHost
    const { capabilities } = yield* Engine

    if (!process.env.FERRUNE_TEST_MOTION) {
      const beCalm = (host: HostDocument) => void calm(host).catch(() => {})
      windows.on("opened", beCalm)
      for (const { host } of windows.all) if (host) beCalm(host)
    }

    const interfacePage = (overlay: boolean) =>
      browser.window
        .views()
        .map((view) => view.page)
        .find((page) => page.url().includes("/index.html") && page.url().includes("view=overlay") === overlay)

    /** Waits for a window that is still opening, or opens again after a crash. */
    const whenOpen = (overlay: boolean): Effect.Effect<NonNullable<ReturnType<typeof interfacePage>>> =>
      Effect.suspend(() => {
        const page = interfacePage(overlay)
        return page ? Effect.succeed(page) : whenOpen(overlay).pipe(Effect.delay("10 millis"))
      })

    /** Chromium ends a worker for good in which anything runs before its own script. */
    const whenWorkersRun = () => {
      const partitions = browser
        .state()
        .profiles.map((profile) =>
          extensions.in(partitionOf({ profile: profile.id, storage: profile.private ? "Memory" : "Persistent" })),
        )
      return Promise.all(partitions.flatMap((one) => one?.all.map((extension) => extension.hears("")) ?? []))
    }

    const answer = (request: Request): Effect.Effect<unknown, unknown> => {
      switch (request._tag) {
        case "State":
          return Effect.sync(browser.state)
        case "Capabilities":
          return Effect.sync(() => ({ ...capabilities }))
        case "Serve":
          return Effect.sync(() =>
            serveUi(request.scheme, ({ url }) => {
              served.push(url)
              return Effect.succeed(new Response(request.html, { headers: request.headers }))
            }),
          )
        case "Served":
          return Effect.succeed(served)
        case "StandInFor": {
          const headers = { "content-type": "text/html" }
          return Effect.sync(() =>
            pages.interception.add(({ url }) =>
              url.startsWith(`${request.origin}/`)
                ? { _tag: "Fulfill", status: 200, headers, body: request.html }
                : undefined,
            ),
          )
        }
        case "SkipTime":
          return Effect.sync(() => skipTime(request.milliseconds))
        case "WindowState":
          return Effect.sync(
            () =>
              (["isMinimized", "isMaximized", "isFullScreen"] as const).find((is) => windows.all[0]?.[is]) ??
              "isNormal",
          )
        case "Memory":
          return Effect.sync(keptMemory)
        case "RunInInterface":
          return whenOpen(request.overlay).pipe(Effect.flatMap((page) => page.run(request.code)))
        case "RunInPage":
          return Effect.suspend(
            () => browser.wakePage(TabId.make(request.tab))?.run(request.code, request.userGesture) ?? Effect.undefined,
          )
        case "OpenAsAgent":
          browser.onDownload((page) => Effect.sync(() => refusedDownloads.push(page.title())).pipe(Effect.as(false)))
          return Effect.sync(() => browser.openTab(request.url, true, "Today"))
        case "RefusedDownloads":
          return Effect.succeed(refusedDownloads)
        case "HelperKey":
          return Effect.tryPromise(async () => {
            const tab = { windowId: windows.all[0]?.chromiumId }
            const expression = `chrome.commands.onCommand.dispatch(...${JSON.stringify([request.keys, tab])})`
            await windows.takeKeys()
            await (await helper.page(windows.chromium.devtools)).send("Runtime.evaluate", { expression })
          })
        case "ClickNotifications":
          return Effect.tryPromise(async () => {
            // As every desktop does, it closes each with the click.
            const expression = `(async ({ getAll, onClicked, onClosed }) => {
              for (const id of Object.keys(await getAll())) {
                onClicked.dispatch(id)
                onClosed.dispatch(id, true)
              }
            })(chrome.notifications)`
            await (await helper.page(windows.chromium.devtools)).send("Runtime.evaluate", { expression })
          })
        case "BlockNotifications":
          return Effect.tryPromise(async () => {
            const expression = `chrome.notifications.onPermissionLevelChanged.dispatch("denied")`
            await (await helper.page(windows.chromium.devtools)).send("Runtime.evaluate", { expression })
          })
        case "RunInOtherWindows":
          return Effect.tryPromise(() =>
            Promise.all(windows.all.slice(1).map(({ host }) => host && runInHost(host.session, request.code))),
          )
        case "ExtensionKey":
          return Effect.sync(() => extensions.press(request.id, request.command))
        case "RunInWorker":
          return Effect.tryPromise(async () => {
            await whenWorkersRun()
            return runInWorker(windows.chromium.devtools, request.name, request.code)
          })
        case "ChooseFile":
          return Effect.tryPromise(async () => {
            const session = windows.all[0]?.host?.session
            if (session) await chooseNext(session, request.path)
          })
        case "Input":
          return Effect.tryPromise(async () =>
            windows.all[request.window ?? 0]?.host?.session.send(request.method as never, request.parameters as never),
          )
      }
    }

    process.on("message", ({ id, request }: Envelope) => {
      Effect.runPromise(answer(request)).then(
        (value) => process.send?.({ id, value }),
        (cause) => process.send?.({ id, error: inspect(cause) }),
      )
    })
    yield* Effect.forEach([false, true], whenOpen)
    process.send?.({ id: 0, value: "ready" })
  }),
)

/** As on a system that has WebKit too. */
const withWebKit = async () => {
  const [{ connectWebKit }, { makeStandIn }] = await Promise.all([
    import("../apps/shell/src/engine/webkit/hybrid.ts"),
    import("./webkit-module.ts"),
  ])
  return { addition, engine: connectWebKit(makeStandIn(), process.env.VESK_PROFILE_DIR ?? "", true) }
}

await start(async () => (process.env.FERRUNE_TEST_WEBKIT ? withWebKit() : { addition }))
