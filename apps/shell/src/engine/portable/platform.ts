/*
 * Puts an engine, an interface host and a window host on one transport. Commands go out with the
 * number of a page or window, and an event comes back to the receiver registered under that
 * number, except for resource requests, which go to the registered handlers. Messages from pages
 * and windows meet on one bus, where subscribers pick their channel. The end of the scope takes
 * down the pages and the transport.
 */
import {
  Desktop,
  Engine,
  type HostWindow,
  type Session,
  UiHost,
  type UiMessage,
  type View,
  WindowHost,
  type WindowOptions,
} from "@ferrune/engine"
import type { ProfileId } from "@ferrune/protocol"
import { Context, Effect, FiberSet, Layer, Stream } from "effect"
import { portableDesktop } from "./desktop.ts"
import { events } from "./event-bus.ts"
import { makeResources } from "./resources.ts"
import { makeSessions } from "./sessions.ts"
import type { Event, Transport } from "./transport.ts"
import { makeView, type PortableView } from "./view.ts"
import { makeWindow } from "./window.ts"

const INTERFACE_DOCUMENT = "vesk-ui://app/index.html"

interface PortableOptions {
  /**
   * The platform makes it quit when the scope closes, so it shouldn't be needed by others after
   * that.
   */
  readonly transport: Transport
  /** The user's folder, which the data stores are named after. */
  readonly root: string
  /** What lies between the numbers of two pages; -1 keeps them apart from those of another engine. */
  readonly idStep?: 1 | -1
  /** Whether profiles keep their data on the disk. */
  readonly persistent?: boolean
}

type Messages = ReturnType<typeof events<{ readonly channel: string; readonly message: UiMessage }>>
type Sessions = ReturnType<typeof makeSessions>

/** Everything with a number on the transport: pages and windows share the count. */
const makeNumbered = (transport: Transport, sessions: Sessions, messages: Messages, idStep: number) => {
  const receivers = new Map<number, (event: Event) => void>()
  // Callers hold only the `View`; this leads from it back to the page, which can also load
  // interface documents.
  const pages = new Map<View, PortableView>()
  const interfaces = new Set<View>()
  let [lastId, focused] = [0, undefined as HostWindow | undefined]

  // The first number is the step itself: 1, 2, 3, or with a step of -1, -1, -2, -3. So 0 stays
  // free for commands that concern neither a page nor a window.
  const nextId = () => {
    lastId += idStep
    return lastId
  }
  const deliver = (channel: string, message: UiMessage) => messages.emit({ channel, message })

  const createPage = (profile: ProfileId | null): View => {
    const id = nextId()
    const owner = profile === null ? undefined : sessions.ownerOf(profile)
    const page = makeView(transport, id, {
      profile,
      deliver,
      // Undoes the registrations made below, or a page that is gone would still receive events and
      // stay in its session. It uses `page`, so `makeView` mustn't call it before it has returned.
      forget: () => {
        receivers.delete(id)
        pages.delete(page.view)
        interfaces.delete(page.view)
        owner?.pages.delete(page)
      },
    })
    receivers.set(id, page.receive)
    pages.set(page.view, page)
    if (profile === null) interfaces.add(page.view)
    owner?.pages.add(page)
    // Sent after the registrations, so that an event that follows at once finds its receiver.
    transport.send({ op: "create", id, profile, store: owner?.store ?? null })
    return page.view
  }

  const createWindow = (options: WindowOptions): HostWindow => {
    const id = nextId()
    const { window, receive } = makeWindow(transport, id, options, {
      deliver,
      isInterface: (view) => interfaces.has(view),
      forget: () => receivers.delete(id),
      setFocused: (window, isFocused) => {
        // A loss of focus counts only for the window that still has it: if B reports its gain
        // before A reports its loss, B stays focused.
        if (isFocused) focused = window
        else if (focused === window) focused = undefined
      },
    })
    receivers.set(id, receive)
    return window
  }

  return {
    createPage,
    createWindow,
    focusedWindow: () => focused,
    pageOf: (view: View) => pages.get(view),
    // An event for a number that has been forgotten is dropped.
    receive: (event: Event) => receivers.get(event.id)?.(event),
    closePages: () => {
      // Goes through a copy, since a page that closes may take itself out of the map.
      for (const { page } of [...pages.keys()]) page.close()
    },
  }
}

const engineOf = (
  { name, isolatedWorlds }: Transport,
  createSession: Engine["Service"]["createSession"],
  createPageView: (session: Session) => View,
): Engine["Service"] => ({
  version: name,
  processesGone: Stream.empty,
  capabilities: { extensions: false, isolatedWorlds, pictureInPicture: false, widevine: "Unsupported" },
  createPageView,
  // A page that reaches more than its one host would be no such page.
  createConfinedView: () => Effect.die(new Error(`${name} can't confine a page to one host`)),
  createServedView: () => Effect.die(new Error(`${name} can't confine a page to one document`)),
  createSession,
  handleCertificates: () => Effect.void,
})

/** A whole platform on a transport, until the scope closes. */
export const makePortablePlatform = Effect.fnUntraced(function* ({
  transport,
  root,
  idStep = 1,
  persistent = false,
}: PortableOptions) {
  const run = yield* FiberSet.makeRuntime<never>()
  const messages: Messages = events()
  const sessions = makeSessions(transport, root, persistent)
  const numbered = makeNumbered(transport, sessions, messages, idStep)
  const resources = makeResources(transport, run)

  // Comes after `resources` and `numbered`, because an event may need either from the first moment
  // on.
  const stopListening = transport.listen((event) => {
    if (event._tag === "Resource") resources.answer(event)
    else numbered.receive(event)
  })
  yield* Effect.addFinalizer(() =>
    Effect.sync(() => {
      // Listening ends first, so events that come while the pages close reach nobody. The
      // transport quits last, as closing a page may still send through it.
      stopListening()
      numbered.closePages()
      transport.quit()
    }),
  )

  const uiHost: UiHost["Service"] = {
    createUiView: () => numbered.createPage(null),
    loadUi: (view, query = {}) => {
      const text = new URLSearchParams(query).toString()
      // An empty query adds no question mark, while `{ tab: "1" }` gives `?tab=1`. A view that
      // isn't a page of this platform is ignored.
      numbered.pageOf(view)?.loadUi(`${INTERFACE_DOCUMENT}${text && `?${text}`}`)
    },
    serveUi: resources.serve,
    messages: (wanted) =>
      messages.stream.pipe(
        Stream.filter(({ channel }) => channel === wanted),
        Stream.map(({ message }) => message),
      ),
  }
  const windowHost: WindowHost["Service"] = {
    createWindow: numbered.createWindow,
    focusedWindow: numbered.focusedWindow,
    hasFocus: () => numbered.focusedWindow() !== undefined,
  }
  // Only the profile is taken from the session. The store is found through `ownerOf`, and without
  // an owner the page would be created with none.
  const engine = engineOf(transport, sessions.create, ({ profile }) => numbered.createPage(profile))
  return { engine, uiHost, windowHost }
})

/** Lets a browser run on a transport alone. */
export const portablePlatform = (options: PortableOptions) =>
  Layer.effectContext(
    Effect.map(makePortablePlatform(options), ({ engine, uiHost, windowHost }) =>
      Context.make(Engine, engine).pipe(
        Context.add(UiHost, uiHost),
        Context.add(WindowHost, windowHost),
        Context.add(Desktop, portableDesktop(options.transport, options.root)),
      ),
    ),
  )
