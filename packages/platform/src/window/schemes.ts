import type { UiRequest, WebAnswer } from "@ferrune/engine"
import type { Protocol } from "devtools-protocol"
import { answerWith } from "../answer.ts"
import type { DevTools, DevToolsSession } from "../devtools.ts"
import { unlessGone } from "../unless-gone.ts"
import { NARROWED_SCRIPT } from "./document-scripts.ts"
import { type ForeignPictures, foreignPictures } from "./foreign-pictures.ts"
import { SandboxEscapes } from "./sandbox-escapes.ts"
import { fulfill, handOn, isStillAsked, showFromWeb } from "./served-answer.ts"

/** Chromium names the origin where a document of another one posts something. */
export type SchemeHandler = (request: UiRequest, origin?: string) => Promise<WebAnswer>

/** Whose documents a scheme answers: our own, or those of others that lie in our windows. */
type Audience = "Interface" | "Foreign"

/** Gives what a document shows from the web; nothing when it may not. */
type FindOutside = (document: string, url: string) => Promise<WebAnswer | undefined>

/** Who made the pictures that a scheme serves. Our documents show what others made as it was drawn elsewhere. */
export type Painter = "Others" | "Us"

interface Served {
  readonly handler: SchemeHandler
  readonly audience: Audience
  readonly painter: Painter
}

type AskerCheck = (paused: Protocol.Fetch.RequestPausedEvent, session: DevToolsSession) => boolean

const SERVED = /^https:\/\/(?:[a-z0-9-]+\.)?([a-z][a-z0-9-]*)\.invalid\/([^/?#]*)(.*)$/

/** Chromium loads no schemes of ours. Documents write them as reserved hosts, which no network ever answers. */
const ownAddress = (url: string): { readonly scheme: string; readonly url: string } | undefined => {
  const [, scheme, host, rest] = SERVED.exec(url) ?? []
  return scheme === undefined ? undefined : { scheme, url: `${scheme}://${host}${rest}` }
}

/** What our own documents show of the web is looked at when it has come. */
const WEB_PICTURES = { urlPattern: "https://*", resourceType: "Image", requestStage: "Response" } as const

/** What documents show without being allowed to read it. */
const OUTSIDE = (["Image", "Font", "Media", "Stylesheet"] as const).map((resourceType) => ({
  urlPattern: "http*://*",
  resourceType,
}))

/** What their scripts fetch is looked at when its answer has come. */
const FETCHED = { urlPattern: "http*://*", resourceType: "XHR", requestStage: "Response" } as const

/** The addresses that the application serves to its own interface documents, and to nothing else. */
export interface FramedDocument {
  readonly url: string
  /** Of the frame. */
  readonly name: string
}

export class Schemes {
  readonly #served = new Map<string, Served>()
  /** What the frames of foreign origin show. */
  readonly #documents = new WeakMap<DevToolsSession, string>()
  readonly #frames = new Map<string, FramedDocument>()
  readonly escapes = new SandboxEscapes()
  #findOutside: FindOutside = async () => undefined
  #isFrameable: (url: string) => boolean = () => false

  /** Gives a function that ends the serving. */
  serve(
    scheme: string,
    handler: SchemeHandler,
    audience: Audience = "Interface",
    painter: Painter = "Others",
  ): () => void {
    const served = { handler, audience, painter }
    this.#served.set(scheme, served)
    return () => {
      if (this.#served.get(scheme) === served) this.#served.delete(scheme)
    }
  }

  /** Which served addresses interface documents may show in frames. All others, and the web, never load there. */
  allowFrames(isFrameable: (url: string) => boolean): void {
    this.#isFrameable = isFrameable
  }

  /** The window's policy, which its frames share, keeps out pictures of sites that say nothing about it. */
  showOutside(find: FindOutside): void {
    this.#findOutside = find
  }

  /** Answers everything that the documents of a window ask for outside their own files. */
  watch(devtools: DevTools, window: DevToolsSession): Promise<void> {
    // Chromium tells of a navigation where it was started, and pauses its request where the frame is.
    const sent = new Map<string, string>()
    window.on("Page.frameRequestedNavigation", ({ frameId, url }) => void sent.set(frameId, url))
    window.on("Page.frameDetached", ({ frameId }) => void sent.delete(frameId))
    const check: AskerCheck = ({ frameId, request, resourceType, redirectedRequestId }, session) => {
      // Documents of others have sessions of their own, which their workers share.
      if (resourceType !== "Document") return session === window
      const isSent = sent.get(frameId) === request.url
      sent.delete(frameId)
      return redirectedRequestId === undefined && (session === window || isSent)
    }
    return this.#watch(devtools, window, check, [WEB_PICTURES])
  }

  async #watch(
    devtools: DevTools,
    session: DevToolsSession,
    isAskedByInterface: AskerCheck,
    more: ReadonlyArray<Protocol.Fetch.RequestPattern> = [],
  ): Promise<void> {
    session.on("Fetch.requestPaused", (paused) => {
      const mayLoad = (url: string, audience?: Audience) =>
        audience === (isAskedByInterface(paused, session) ? "Interface" : "Foreign") &&
        (paused.resourceType !== "Document" || this.#isFrameable(url))
      const hasCome = paused.responseStatusCode !== undefined || paused.responseErrorReason !== undefined
      const review = () =>
        paused.resourceType === "Image"
          ? showFromWeb(session, paused, foreignPictures(devtools))
          : handOn(session, paused)
      const answered = hasCome ? review() : this.#answer(session, paused, mayLoad, foreignPictures(devtools))
      answered.catch((cause: unknown) => {
        // A document takes back its request for a picture that it no longer shows.
        const isWithdrawn = cause instanceof Error && cause.message.includes("Invalid InterceptionId")
        if (!session.isClosed && !isWithdrawn) console.error(`${paused.request.url} could not be answered`, cause)
      })
    })
    session.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      const target = devtools.session(sessionId)
      if (targetInfo.type === "iframe") this.escapes.watch(target, session, targetInfo.targetId)
      if (targetInfo.type === "iframe") void this.#watchFrame(devtools, target, isAskedByInterface)
      if (targetInfo.type === "iframe") this.#note(target, targetInfo.targetId)
      else void this.#release(target)
    })
    await Promise.all([
      session.send("Fetch.enable", {
        patterns: [{ urlPattern: "https://*.invalid/*" }, { urlPattern: "*", resourceType: "Document" }, ...more],
      }),
      session.send("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        // Workers and worklets of extensions' pages are held at their start too, also when the filter leaves them out.
        filter: [{ type: "iframe" }, { type: "worker" }, { type: "worklet" }],
      }),
    ])
  }

  #note(session: DevToolsSession, frameId: string): void {
    session.on("Page.frameNavigated", ({ frame: { id, url, name = "" } }) => {
      // Frames within it, such as blank ones, are told of here too.
      if (id !== frameId) return
      this.#frames.set(id, { url, name })
      this.#documents.set(session, url)
    })
    void session.closed.then(() => this.#frames.delete(frameId))
  }

  /** What a frame of foreign origin shows in one of the windows' own documents. */
  documentIn(frameId: string): FramedDocument | undefined {
    return this.#frames.get(frameId)
  }

  async #release(target: DevToolsSession): Promise<void> {
    await unlessGone(target.send("Runtime.runIfWaitingForDebugger"))
    await target.detach()
  }

  /** A frame of foreign origin, such as one that the application serves, has a session of its own. */
  async #watchFrame(devtools: DevTools, session: DevToolsSession, check: AskerCheck): Promise<void> {
    try {
      await Promise.all([
        this.#watch(devtools, session, check, [...OUTSIDE, FETCHED]),
        session.send("Page.enable"),
        session.send("Page.addScriptToEvaluateOnNewDocument", {
          source: NARROWED_SCRIPT,
          runImmediately: true,
        }),
        session.send("Runtime.runIfWaitingForDebugger"),
      ])
    } catch (cause) {
      if (!session.isClosed) console.error("A frame of the interface could not be watched", cause)
    }
  }

  async #answer(
    session: DevToolsSession,
    { requestId, request, resourceType, frameId }: Protocol.Fetch.RequestPausedEvent,
    mayLoad: (url: string, audience?: Audience) => boolean,
    pictures: ForeignPictures,
  ): Promise<void> {
    const own = ownAddress(request.url)
    if (own === undefined && resourceType !== "Document") {
      const found = await this.#findOutside(this.#documents.get(session) ?? "", request.url).catch(() => undefined)
      if (found) return fulfill(session, requestId, found)
      if (!URL.parse(request.url)?.hostname.endsWith(".invalid"))
        return void (await session.send("Fetch.continueRequest", { requestId }))
    }
    const served = own && this.#served.get(own.scheme)
    // Whoever a scheme isn't for is refused as if nobody served it, and so can't tell what is there.
    const handler = own && mayLoad(own.url, served?.audience) ? served?.handler : undefined
    if (own === undefined || handler === undefined) {
      // An aborted navigation leaves the document that is there.
      const errorReason = resourceType === "Document" ? "Aborted" : "BlockedByClient"
      await session.send("Fetch.failRequest", { requestId, errorReason })
      return
    }
    const answer = await handler({ url: own.url, method: request.method }, request.headers.Origin).catch(
      (cause: unknown) => {
        console.error(`${own.url} could not be served`, cause)
        return answerWith(null, { status: 500 })
      },
    )
    this.escapes.serve(frameId, answer.headers.get("content-security-policy") ?? "")
    const isForeign = resourceType === "Image" && served?.painter === "Others"
    const shown = isForeign ? await pictures.plain(answer, () => isStillAsked(session, requestId)) : answer
    await fulfill(session, requestId, shown)
  }
}
