import type { Engine, Session, UiHost, UiMessage, View } from "@ferrune/engine"
import type { ProfileId } from "@ferrune/protocol"
import { Effect, FiberSet, Stream } from "effect"
import { events } from "./event-bus.ts"
import { makeResources } from "./resources.ts"
import { makeSessions } from "./sessions.ts"
import type { Event, Transport } from "./transport.ts"
import { makeView, type PortableView } from "./view.ts"

const INTERFACE_DOCUMENT = "vesk-ui://app/index.html"

export interface PortableOptions {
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

/** Everything with a number on the transport. */
const makeNumbered = (transport: Transport, sessions: Sessions, messages: Messages, idStep: number) => {
  const receivers = new Map<number, (event: Event) => void>()
  const pages = new Map<View, PortableView>()
  const interfaces = new Set<View>()
  let lastId = 0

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
    transport.send({ op: "create", id, profile, store: owner?.store ?? null })
    return page.view
  }

  return {
    createPage,
    deliver,
    isInterface: (view: View) => interfaces.has(view),
    /** Gives a number to something else that the transport tells of, and hands its events on until it is forgotten. */
    add: (receive: (event: Event) => void) => {
      const id = nextId()
      receivers.set(id, receive)
      return { id, forget: () => receivers.delete(id) }
    },
    pageOf: (view: View) => pages.get(view),
    receive: (event: Event) => receivers.get(event.id)?.(event),
    closePages: () => {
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

/** Pages and the interface on a transport, until the scope closes. */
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

  const stopListening = transport.listen((event) => {
    if (event._tag === "Resource") resources.answer(event)
    else numbered.receive(event)
  })
  yield* Effect.addFinalizer(() =>
    Effect.sync(() => {
      stopListening()
      numbered.closePages()
      transport.quit()
    }),
  )

  const uiHost: UiHost["Service"] = {
    createUiView: () => numbered.createPage(null),
    loadUi: (view, query = {}) => {
      const text = new URLSearchParams(query).toString()
      numbered.pageOf(view)?.loadUi(`${INTERFACE_DOCUMENT}${text && `?${text}`}`)
    },
    serveUi: resources.serve,
    messages: (wanted) =>
      messages.stream.pipe(
        Stream.filter(({ channel }) => channel === wanted),
        Stream.map(({ message }) => message),
      ),
  }
  const engine = engineOf(transport, sessions.create, ({ profile }) => numbered.createPage(profile))
  return { engine, uiHost, numbered }
})
