import type { UiRequest } from "@ferrune/engine"
import type { Protocol } from "devtools-protocol"
import type { DevTools, DevToolsSession } from "../devtools.ts"

export type SchemeHandler = (request: UiRequest) => Promise<Response>

type StartCheck = (paused: Protocol.Fetch.RequestPausedEvent, session: DevToolsSession) => boolean

const SERVED = /^https:\/\/(?:[a-z0-9-]+\.)?([a-z][a-z0-9-]*)\.invalid\/([^/?#]*)(.*)$/

/** Chromium loads no schemes of ours. Documents write them as reserved hosts, which no network ever answers. */
const ownAddress = (url: string): { readonly scheme: string; readonly url: string } | undefined => {
  const [, scheme, host, rest] = SERVED.exec(url) ?? []
  return scheme === undefined ? undefined : { scheme, url: `${scheme}://${host}${rest}` }
}

const SERVED_HEADERS = [
  // No content policy keeps a frame from having a host looked up or connected to.
  { name: "connection-allowlist", value: "()" },
  // What a document under a policy of ours must be told before it shows anything from elsewhere.
  { name: "cross-origin-resource-policy", value: "cross-origin" },
  { name: "cross-origin-embedder-policy", value: "require-corp" },
]

/** No content policy keeps a frame from calling other machines this way. */
const WITHOUT_CALLS = "delete globalThis.RTCPeerConnection; delete globalThis.webkitRTCPeerConnection"

/** The addresses that the application serves to its own interface documents, and to nothing else. */
export class Schemes {
  readonly #handlers = new Map<string, SchemeHandler>()
  #isFrameable: (url: string) => boolean = () => false

  /** Gives a function that ends the serving. */
  serve(scheme: string, handler: SchemeHandler): () => void {
    this.#handlers.set(scheme, handler)
    return () => {
      if (this.#handlers.get(scheme) === handler) this.#handlers.delete(scheme)
    }
  }

  /** Which served addresses interface documents may show in frames. All others, and the web, never load there. */
  allowFrames(isFrameable: (url: string) => boolean): void {
    this.#isFrameable = isFrameable
  }

  /** Answers everything that the documents of a window ask for outside their own files. */
  watch(devtools: DevTools, window: DevToolsSession): Promise<void> {
    // Chromium tells of a navigation where it was started, and pauses its request where the frame is.
    const sent = new Map<string, string>()
    window.on("Page.frameRequestedNavigation", ({ frameId, url }) => void sent.set(frameId, url))
    window.on("Page.frameDetached", ({ frameId }) => void sent.delete(frameId))
    return this.#watch(devtools, window, ({ frameId, request, redirectedRequestId }, session) => {
      const isSent = sent.get(frameId) === request.url
      sent.delete(frameId)
      return redirectedRequestId === undefined && (session === window || isSent)
    })
  }

  async #watch(devtools: DevTools, session: DevToolsSession, isStartedByInterface: StartCheck): Promise<void> {
    session.on("Fetch.requestPaused", (paused) => {
      const mayLoad = (url: string) =>
        paused.resourceType !== "Document" || (isStartedByInterface(paused, session) && this.#isFrameable(url))
      this.#answer(session, paused, mayLoad).catch((cause: unknown) => {
        // A document takes back its request for a picture that it no longer shows.
        const isWithdrawn = cause instanceof Error && cause.message.includes("Invalid InterceptionId")
        if (!session.isClosed && !isWithdrawn) console.error(`${paused.request.url} could not be answered`, cause)
      })
    })
    session.on("Target.attachedToTarget", ({ sessionId }) => {
      void this.#watchFrame(devtools, devtools.session(sessionId), isStartedByInterface)
    })
    await Promise.all([
      session.send("Fetch.enable", {
        patterns: [{ urlPattern: "https://*.invalid/*" }, { urlPattern: "*", resourceType: "Document" }],
      }),
      session.send("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: "iframe" }],
      }),
    ])
  }

  /** A frame of foreign origin, such as one that the application serves, has a session of its own. */
  async #watchFrame(devtools: DevTools, session: DevToolsSession, check: StartCheck): Promise<void> {
    try {
      await Promise.all([
        this.#watch(devtools, session, check),
        session.send("Page.enable"),
        session.send("Page.addScriptToEvaluateOnNewDocument", { source: WITHOUT_CALLS, runImmediately: true }),
        session.send("Runtime.runIfWaitingForDebugger"),
      ])
    } catch (cause) {
      if (!session.isClosed) console.error("A frame of the interface could not be watched", cause)
    }
  }

  async #answer(
    session: DevToolsSession,
    { requestId, request, resourceType }: Protocol.Fetch.RequestPausedEvent,
    mayLoad: (url: string) => boolean,
  ): Promise<void> {
    const own = ownAddress(request.url)
    const handler = own && mayLoad(own.url) ? this.#handlers.get(own.scheme) : undefined
    if (own === undefined || handler === undefined) {
      // An aborted navigation leaves the document that is there.
      const errorReason = resourceType === "Document" ? "Aborted" : "BlockedByClient"
      await session.send("Fetch.failRequest", { requestId, errorReason })
      return
    }
    const response = await handler({ url: own.url, method: request.method }).catch((cause: unknown) => {
      console.error(`${own.url} could not be served`, cause)
      return new Response(null, { status: 500 })
    })
    await session.send("Fetch.fulfillRequest", {
      requestId,
      responseCode: response.status,
      responseHeaders: [...[...response.headers].map(([name, value]) => ({ name, value })), ...SERVED_HEADERS],
      body: Buffer.from(await response.arrayBuffer()).toString("base64"),
    })
  }
}
