/*
 * Joins a page's calls to the engine's commands, and the engine's events to the page's state and
 * event stream. Calls are queued on the page line, which holds them until `receive` hears "Ready"
 * and opens it. Events about loads go on to `hearNavigation`. Both directions share the history
 * list and the load state: navigation calls aim at an entry, and a later commit or failure settles
 * that aim. `close` ends the line, the load and the stream together, once.
 */
import type { Frame, Page, PageEvent, PageHandlers, UiMessage, View } from "@ferrune/engine"
import { callOf } from "@ferrune/platform/script-call"
import { Channel, type ProfileId } from "@ferrune/protocol"
import { Effect } from "effect"
import { STYLE_SCRIPT } from "./document-scripts.ts"
import { events } from "./event-bus.ts"
import { makeHistoryList } from "./history.ts"
import { makeLoad } from "./load.ts"
import { makePageLine } from "./page-line.ts"
import { navigation, requests, settings, UNAVAILABLE } from "./page-operations.ts"
import type { Event, Transport } from "./transport.ts"

const ERR_FAILED = -2
const STYLE_WORLD = 1
/** Only these come from interface pages. */
const INTERFACE_CHANNELS: ReadonlyArray<string> = [Channel.command, Channel.ready]

export interface PortableView {
  readonly view: View
  /** Takes every event with the page's number. */
  readonly receive: (event: Event) => void
  readonly loadUi: (url: string) => void
}

interface PageOwner {
  /** None for an interface page. */
  readonly profile: ProfileId | null
  readonly deliver: (channel: string, message: UiMessage) => void
  /** The page is gone. */
  readonly forget: () => void
}

/** A page behind a transport, with its place in a window. */
export const makeView = (transport: Transport, id: number, owner: PageOwner): PortableView => {
  const isInterface = owner.profile === null
  const bus = events<PageEvent>()
  const line = makePageLine(transport, id)
  const list = makeHistoryList()
  const load = makeLoad()
  let handlers: PageHandlers = {}
  let isReady = false
  let isClosed = false
  let lastFind = 0
  // Each commit puts a new object here, so comparing two answers of `frame.document()` by identity
  // tells whether the document is still the same.
  let document = {}

  // The flag is set first, so a repeated call returns at once, even one made from within `forget`.
  // Settling the load releases those who wait for it, and "Destroyed" comes last because it ends
  // the stream.
  const close = () => {
    if (isClosed) return
    isClosed = true
    load.settle()
    line.close()
    owner.forget()
    bus.end({ _tag: "Destroyed" })
  }

  // UNAVAILABLE is spread first, so the groups and members after it replace its entries. Moving it
  // down would disable working operations.
  const page: Page = {
    ...UNAVAILABLE,
    ...requests(line),
    ...navigation(line, list, load),
    ...settings(line),
    id,
    events: bus.stream,
    handle: (next) => {
      handlers = next
    },
    isDestroyed: () => isClosed,
    focus: () => line.queue({ op: "focus" }),
    close,
    openLink: (url) => void handlers.openWindow?.(url, "BackgroundTab"),
    // A message for a web page is dropped without an error.
    send: (channel, payload) => {
      if (isInterface) line.queue({ op: "message", channel, payload })
    },
    // The number travels with the command and returns in "Found", where it becomes `requestId`.
    // The first search gets 1.
    find: (text, forward) => {
      line.queue({ op: "find", text, backwards: !forward, request: ++lastFind })
      return lastFind
    },
    print: () => line.queue({ op: "print" }),
    frames: () => (isClosed ? [] : [frame]),
  }
  // Built after the page because it borrows the page's functions. `frames` above reads it only
  // when called, so the circle does no harm.
  const frame: Frame = {
    isMain: true,
    url: page.url,
    isDestroyed: page.isDestroyed,
    run: page.run,
    domReady: load.settled,
    document: () => document,
    style: (css) => page.runIsolated(STYLE_WORLD, callOf(STYLE_SCRIPT, "styleDocument", css)).pipe(Effect.asVoid),
  }

  // The common end of a load, whether it finished, failed or crashed.
  const settle = () => {
    load.settle()
    bus.emit({ _tag: "StoppedLoading" })
  }

  const hearNavigation = (event: Event) => {
    switch (event._tag) {
      case "Start":
        load.start()
        bus.emit({ _tag: "StartedNavigation", mainFrame: true, sameDocument: false })
        return bus.emit({ _tag: "StartedLoading" })
      case "Commit":
        document = {}
        list.commit(event.url)
        return bus.emit({ _tag: "Navigated", url: event.url })
      case "InPage":
        // Skipped before the first commit, for an unchanged address and during a load. With b
        // shown, a change to b2 rewrites its entry, but a change to b3 told after "Start" leaves
        // the history alone.
        if (list.url() === "" || event.url === list.url() || load.isLoading()) return
        list.rewrite(event.url)
        return bus.emit({ _tag: "NavigatedInPage", url: event.url, mainFrame: true })
      case "Title":
        list.name(event.title)
        return bus.emit({ _tag: "TitleChanged", title: event.title, explicit: true })
      case "Finish":
        bus.emit({ _tag: "FrameNavigated", mainFrame: true, url: list.url(), frame })
        bus.emit({ _tag: "DomReady" })
        bus.emit({ _tag: "FinishedLoad" })
        return settle()
      case "Failed":
        // Before "Ready" a failure means that the page couldn't be made, so the line fails too.
        // Afterwards only the load has failed and the line stays usable.
        if (!isReady) line.fail(event.message)
        // Without this, the next commit would be taken for the entry that failed to load. After a,
        // b, going back and a failure, visiting c gives a, b, c.
        list.aimAt(undefined)
        bus.emit({ _tag: "LoadFailed", mainFrame: true, code: ERR_FAILED, description: event.message, aborted: false })
        return settle()
      case "Crash":
        bus.emit({ _tag: "RendererGone", crashed: true })
        return settle()
    }
  }

  const receive = (event: Event) => {
    if (event._tag === "Close") return close()
    // Late events of a page that has ended stop here. "Ready" passes this check as well, so isOpen
    // has to be true even before `line.open()`.
    if (!line.isOpen()) return
    switch (event._tag) {
      case "Ready":
        isReady = true
        return line.open()
      case "Focus":
        return bus.emit({ _tag: "Focused" })
      case "Found": {
        // The engine tells only whether the text was found, so a hit is reported as match 1 of 1
        // and a miss as 0 of 0.
        const count = event.found ? 1 : 0
        return bus.emit({ _tag: "FoundInPage", requestId: event.request, active: count, matches: count })
      }
      case "Open":
        return isInterface ? undefined : void handlers.openWindow?.(event.url, "ForegroundTab")
      case "KeyDown":
        return isInterface ? undefined : void handlers.keyDown?.(event.key)
      case "Message": {
        const { channel, payload } = event
        // The message below is marked as coming from an interface document, so both conditions
        // must hold before it is built.
        if (!isInterface || !INTERFACE_CHANNELS.includes(channel)) return
        return owner.deliver(channel, { page, fromMainFrame: true, fromUiDocument: true, payload })
      }
      default:
        return hearNavigation(event)
    }
  }

  const view: View = {
    ready: line.ready,
    page,
    setBounds: (rect) => line.queue({ op: "bounds", rect }),
    setVisible: (value) => line.queue({ op: "visible", value }),
    setBorderRadius: (value) => line.queue({ op: "radius", value }),
    setBackgroundColor: (value) => line.queue({ op: "background", value }),
    captureTop: () => Effect.undefined,
  }
  return { view, receive, loadUi: (url) => line.queue({ op: "ui", url }) }
}
