/*
 * Presents an interface document as one of the engine's Page records, so that callers can treat it
 * like a web page. The neutral operations are spread in first, and those that the document
 * supports then replace them. Each record is registered with its document, so asking again for the
 * same document returns the same record. Events come from a stream that listens to the document
 * only while it is consumed.
 */
import { type Page, type PageEvent, ScriptFailed } from "@ferrune/engine"
import type { InterfaceView } from "@ferrune/platform"
import { Effect, Queue, Stream } from "effect"
import { pages } from "./natives.ts"
import { neutralPage } from "./neutral-page.ts"

const ERR_FAILED = -2
/** Among the interface's files. */
const APP_ICON = "./ferrune/raded.svg"

const eventsOf = (document: InterfaceView): Stream.Stream<PageEvent> =>
  Stream.callback<PageEvent>((queue) => {
    const tell = (event: PageEvent) => Queue.offerUnsafe(queue, event)
    const destroy = () => {
      tell({ _tag: "Destroyed" })
      Queue.endUnsafe(queue)
    }
    // A document that is already gone gets its Destroyed event at once and the stream ends,
    // without any listeners being attached.
    if (document.view.isDestroyed) return Effect.sync(destroy)
    return Effect.acquireRelease(
      Effect.sync(() => [
        document.on("loaded", ({ isComplete }) => {
          if (isComplete) tell({ _tag: "FinishedLoad" })
          else tell({ _tag: "LoadFailed", code: ERR_FAILED, description: "", mainFrame: true, aborted: false })
        }),
        document.on("crashed", () => tell({ _tag: "RendererGone", crashed: true })),
        document.on("destroyed", destroy),
      ]),
      (stops) => Effect.sync(() => stops.forEach((stop) => stop())),
    )
  })

/** The engine-neutral record of an interface document. */
export const interfacePageOf = (document: InterfaceView): Page => {
  const known = pages.recordOf(document)
  if (known) return known
  const run = (code: string, userGesture = false) =>
    Effect.tryPromise({
      try: () => document.run(code, userGesture),
      catch: (cause) => new ScriptFailed({ cause }),
    })
  const record: Page = {
    ...neutralPage("An interface document"),
    id: document.view.id,
    events: eventsOf(document),
    isDestroyed: () => document.view.isDestroyed,
    url: () => document.url,
    reload: () => document.reload(),
    reloadIgnoringCache: () => document.reload(),
    forceReload: () => document.reload(),
    focus: () => document.view.focus(),
    close: () => document.view.destroy(),
    send: (channel, payload) => document.send(channel, payload),
    startDrag: (path, icon) =>
      document.offerFile(path, icon ? `data:image/png;base64,${Buffer.from(icon).toString("base64")}` : APP_ICON),
    run,
    // The world is ignored: the code runs just as with `run`, but never as a user gesture.
    runIsolated: (_world, code) => run(code),
    openDevTools: () => document.openDevTools(),
  }
  pages.register(record, document)
  return record
}
