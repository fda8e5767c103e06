import type { Protocol } from "devtools-protocol"
import type { DevToolsSession } from "../../devtools.ts"
import { matchesGlob } from "../../shared/glob.ts"
import { unlessGone } from "../../unless-gone.ts"

export interface PausedRequest {
  readonly url: string
  readonly method: string
  readonly headers: Readonly<Record<string, string>>
  /** The frame that asks. For a page's main frame it is the page's target. */
  readonly frameId: string
  readonly isRedirect: boolean
  readonly isDocument: boolean
  /** What it sends along, when that is short. */
  readonly body?: string | undefined
}

/** A server sends a frame on to another address. */
export interface Redirect {
  readonly frameId: string
  readonly from: string
  readonly to: string
}

export type RequestAnswer =
  /** The answer may come from another address, which no document notices. */
  | { readonly _tag: "Continue"; readonly from?: string }
  /** The frame keeps its document. */
  | { readonly _tag: "Deny" }
  /** The frame shows that nothing could be loaded. */
  | { readonly _tag: "Fail" }
  | {
      readonly _tag: "Fulfill"
      readonly status: number
      readonly headers: Readonly<Record<string, string>>
      readonly body: string | Uint8Array
    }

/** No server hears of it: for a document that names no icon, Chromium asks its site for one. */
export const emptyDocument = (headers: Readonly<Record<string, string>> = {}): RequestAnswer => ({
  _tag: "Fulfill",
  status: 200,
  headers: { "content-type": "text/html", ...headers },
  body: '<link rel="icon" href="data:,">',
})

/** Says nothing when the request is none of its business. */
type Decider = (request: PausedRequest) => RequestAnswer | undefined | Promise<RequestAnswer | undefined>

const CONTINUE: RequestAnswer = { _tag: "Continue" }

/** What the requests of workers count as. */
const OF_WORKERS = (["XHR", "Script", "EventSource"] as const).map((resourceType) => ({
  urlPattern: "http*",
  resourceType,
}))

type HearPaused = (event: Protocol.Fetch.RequestPausedEvent, browser: DevToolsSession) => unknown

/**
 * Every document request of every page and frame pauses here, in all partitions, and the first decider with an answer
 * decides. A decider that fails denies the request.
 */
export class Interception {
  /** Sees also the redirects that lead to no request, and may answer in the server's place. */
  onRedirect: ((redirect: Redirect) => RequestAnswer | undefined) | undefined
  /** Hears of all of them. */
  onLed: ((redirect: Redirect) => void) | undefined
  /** Says whether a request that Chromium gave up leaves an error page after all. */
  onFailure: ((frameId: string) => boolean) | undefined
  /** Hears of an answer that is no redirect before Chromium does, which waits meanwhile. */
  onAnswer: ((response: Protocol.Fetch.RequestPausedEvent) => Promise<void>) | undefined
  /** Hears of every answer, also of redirects, before Chromium does. */
  onResponse: ((response: Protocol.Fetch.RequestPausedEvent) => Promise<void>) | undefined
  readonly #deciders = new Set<Decider>()
  readonly #workers = new Map<string, HearPaused>()
  #browser: DevToolsSession | undefined
  #patterns: ReadonlyArray<string> = []

  add(decider: Decider): () => void {
    this.#deciders.add(decider)
    return () => void this.#deciders.delete(decider)
  }

  /** Watches a newly started Chromium. Requests of every kind pause that match one of the patterns. */
  async watch(browser: DevToolsSession, patterns: ReadonlyArray<string>): Promise<void> {
    this.#browser = browser
    this.#patterns = patterns
    browser.on("Fetch.requestPaused", (event) => void this.#pause(event, browser))
    await this.#enable()
  }

  /**
   * Hears of everything that the worker requests from now on, also where a session of its own comes too late for that. Until the
   * worker ends, the scripts and data of pages pause too, which costs them time.
   */
  async watchWorker({ closed }: DevToolsSession, targetId: string, hear: HearPaused): Promise<void> {
    this.#workers.set(targetId, hear)
    void closed.then(() => {
      this.#workers.delete(targetId)
      return unlessGone(this.#enable())
    })
    await this.#enable()
  }

  async #enable(): Promise<void> {
    const patterns: ReadonlyArray<Protocol.Fetch.RequestPattern> = [
      { urlPattern: "http*", resourceType: "Document" },
      { urlPattern: "http*", resourceType: "Document", requestStage: "Response" },
      ...this.#patterns.map((urlPattern) => ({ urlPattern })),
      ...(this.#workers.size > 0 ? OF_WORKERS : []),
    ]
    await this.#browser?.send("Fetch.enable", { patterns: [...patterns] }, { timeout: 0 })
  }

  /** For what a worker asks for in a page's place. */
  async answerWorker(worker: DevToolsSession, event: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    await this.#answer(event.requestId, await this.#decide(event), worker)
  }

  async #pause(event: Protocol.Fetch.RequestPausedEvent, browser: DevToolsSession): Promise<void> {
    const worker = this.#workers.get(event.frameId)
    if (worker) return void worker(event, browser)
    const { resourceType, request } = event
    if (resourceType !== "Document" && !this.#patterns.some((pattern) => matchesGlob(pattern, request.url)))
      return this.#answer(event.requestId, CONTINUE)
    const isAnswered = event.responseStatusCode !== undefined || event.responseErrorReason !== undefined
    await this.#answer(event.requestId, isAnswered ? await this.#review(event) : await this.#decide(event))
  }

  async #review(event: Protocol.Fetch.RequestPausedEvent): Promise<RequestAnswer> {
    const { frameId, request, responseStatusCode: status = 0, responseHeaders } = event
    if (event.responseErrorReason !== undefined) return this.onFailure?.(frameId) ? { _tag: "Fail" } : CONTINUE
    await this.onResponse?.(event)
    const location = responseHeaders?.find(({ name }) => name.toLowerCase() === "location")?.value
    const to = status >= 300 && status < 400 && location ? URL.parse(location, request.url)?.href : undefined
    if (to !== undefined) {
      const redirect = { frameId, from: request.url, to }
      this.onLed?.(redirect)
      return this.onRedirect?.(redirect) ?? CONTINUE
    }
    await this.onAnswer?.(event)
    return CONTINUE
  }

  async #decide(event: Protocol.Fetch.RequestPausedEvent): Promise<RequestAnswer> {
    const { request, frameId, redirectedRequestId, resourceType } = event
    const paused: PausedRequest = {
      url: request.url + (request.urlFragment ?? ""),
      method: request.method,
      headers: request.headers,
      frameId,
      isRedirect: redirectedRequestId !== undefined,
      isDocument: resourceType === "Document",
      body: request.postData,
    }
    try {
      for (const decider of this.#deciders) {
        const answer = await decider(paused)
        if (answer) return answer
      }
      return CONTINUE
    } catch (cause) {
      console.error("A request could not be decided and is denied", cause)
      return { _tag: "Deny" }
    }
  }

  /** A request that ended while it was decided needs no answer. */
  async #answer(requestId: string, answer: RequestAnswer, session = this.#browser): Promise<void> {
    const command = async (method: string, params: object) => void (await session?.send(method, params).catch(() => {}))
    switch (answer._tag) {
      case "Continue":
        return command("Fetch.continueRequest", { requestId, url: answer.from })
      case "Deny":
        return command("Fetch.failRequest", { requestId, errorReason: "Aborted" })
      case "Fail":
        return command("Fetch.failRequest", { requestId, errorReason: "Failed" })
      case "Fulfill":
        return command("Fetch.fulfillRequest", {
          requestId,
          responseCode: answer.status,
          responseHeaders: headerList(answer.headers),
          body: Buffer.from(answer.body).toString("base64"),
        })
      default:
        return answer satisfies never
    }
  }
}

const headerList = (headers: Readonly<Record<string, string>>): Array<{ name: string; value: string }> =>
  Object.entries(headers).map(([name, value]) => ({ name, value }))
