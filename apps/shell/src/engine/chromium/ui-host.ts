/*
 * Builds the Chromium side of the UI: it creates the views that show the interface document, loads
 * that document and answers its requests. Messages from a view go out through the shared
 * `messages` emitter, and `messagesOn` turns each channel of it into a stream. Building the layer
 * first sets the bridge script and the allowed frames on the shared `windows`. Handlers given to
 * `serveUi` run as fibers that belong to the layer's scope, so they end with it.
 */
import { UiHost, type UiMessage, type View } from "@ferrune/engine"
import { InterfaceView, type SchemeHandler } from "@ferrune/platform"
import { answerWith } from "@ferrune/platform/answer"
import { callOf } from "@ferrune/platform/script-call"
import { quarnPilot, servicesSetting, WIDGET_URL } from "@ferrune/protocol"
import { Effect, Exit, Fiber, FiberSet, Layer, Queue, Stream } from "effect"
import { offerButtons } from "../extensions/toolbar.ts"
import { ChromiumPlatform } from "./chromium-platform.ts"
import { GLOBALS_SCRIPT } from "./document-scripts.ts"
import { INTERFACE_DOCUMENT } from "./interface-document.ts"
import { interfacePageOf } from "./interface-page.ts"
import { messages } from "./messages.ts"
import { pages } from "./natives.ts"
import { viewOf } from "./page-view.ts"

/**
 * The slash after the origin keeps out a host that merely begins alike. Only the path is compared,
 * so the document still counts when `loadUi` gave it a query.
 */
const isInterfaceDocument = (url: string, origin: string): boolean =>
  URL.canParse(url) && url.startsWith(`${origin}/`) && new URL(url).pathname === INTERFACE_DOCUMENT

const createUiView = ({ windows, extensions }: ChromiumPlatform["Service"]): View => {
  const document = windows.createInterfaceView()
  offerButtons(extensions, document)
  const page = interfacePageOf(document)
  document.on("message", ({ channel, payload, url }) => {
    const fromUiDocument = isInterfaceDocument(url, windows.chromium.origin)
    messages.emit(channel, { page, fromMainFrame: true, fromUiDocument, payload })
  })
  document.on("loaded", ({ isComplete }) => {
    if (!isComplete) console.warn("The UI did not load", document.url)
  })
  return viewOf(document.view, page, async () => undefined)
}

/**
 * Each run of the stream adds a listener of its own and takes it away when the stream ends, so an
 * abandoned stream leaves none behind.
 */
const messagesOn = (channel: string): Stream.Stream<UiMessage> =>
  Stream.callback<UiMessage>((queue) =>
    Effect.acquireRelease(
      Effect.sync(() => messages.on(channel, (message) => void Queue.offerUnsafe(queue, message))),
      (stop) => Effect.sync(stop),
    ),
  )

export const uiHostLayer = Layer.effect(
  UiHost,
  Effect.gen(function* () {
    const platform = yield* ChromiumPlatform
    const { windows } = platform
    windows.bridge = callOf(GLOBALS_SCRIPT, "givingGlobals", servicesSetting)
    windows.schemes.allowFrames((url) => url === WIDGET_URL || quarnPilot(url) !== undefined)
    const run = yield* FiberSet.makeRuntime<never>()
    const served: Array<() => void> = []
    // Finalizers run in reverse order, so the schemes are withdrawn before the fiber set
    // interrupts the requests still in work.
    yield* Effect.addFinalizer(() => Effect.sync(() => served.forEach((withdraw) => withdraw())))
    return UiHost.of({
      createUiView: () => createUiView(platform),
      loadUi: (view, query = {}) => {
        const document = pages.nativeOf(view.page)
        const text = new URLSearchParams(query).toString()
        // An empty query adds no question mark, while `{ tab: "1" }` adds `?tab=1`.
        if (document instanceof InterfaceView) document.load(`${INTERFACE_DOCUMENT}${text && `?${text}`}`)
      },
      serveUi: (scheme, handler, painter) => {
        const serve: SchemeHandler = async (request) => {
          // Awaiting the fiber gives its exit instead of throwing, which lets an interruption be
          // told from a failure. Any other exit is run as an effect: it yields the response or
          // rejects.
          const exit = await Effect.runPromise(Fiber.await(run(handler(request))))
          // Quitting interrupts what is still being served, which is no fault.
          return Exit.hasInterrupts(exit) ? answerWith(null, { status: 503 }) : Effect.runPromise(exit)
        }
        served.push(windows.schemes.serve(scheme, serve, "Interface", painter))
      },
      messages: messagesOn,
    })
  }),
)
