import type { FetchStep, SessionFetchOptions, WebAnswer } from "@ferrune/engine"
import type { Protocol } from "devtools-protocol"
import { answerWith } from "../answer.ts"
import type { DevToolsSession } from "../devtools.ts"
import { readBody } from "./answer-body.ts"

const ANSWER_TIMEOUT_MS = 30_000
const WITHOUT_BODY = new Set([101, 204, 205, 304])

/** Sent with documents alone. */
const DOCUMENT_HEADER = "upgrade-insecure-requests"

/** The server leads elsewhere, and the caller wanted to know first. */
export class Redirected extends Error {
  readonly to: string

  constructor(to: string) {
    super("The server redirects the request")
    this.to = to
  }
}

/**
 * One request with everything that a partition has: its cookies, proxy and certificates. The blank frame sets out for the
 * address, and the answer is taken before a document comes of it. A script's request would be bound to its origin.
 */
export class FrameRequest {
  readonly #session: DevToolsSession
  readonly #url: string
  readonly #options: SessionFetchOptions
  readonly #response = Promise.withResolvers<WebAnswer>()

  constructor(session: DevToolsSession, url: string, options: SessionFetchOptions) {
    this.#session = session
    this.#url = url
    this.#options = options
  }

  async run(): Promise<WebAnswer> {
    const { signal } = this.#options
    signal?.throwIfAborted()
    const abort = () => this.#response.reject(signal?.reason)
    signal?.addEventListener("abort", abort, { once: true })
    const stops = [
      this.#session.on("Fetch.requestPaused", (event) => void this.#step(event).catch(this.#response.reject)),
      this.#session.on("Fetch.authRequired", ({ requestId }) => void this.#declineSignIn(requestId)),
    ]
    void this.#session.closed.then(() => this.#response.reject(new Error("The window closed during the request")))
    // It may fail before the caller waits for it.
    this.#response.promise.catch(() => {})
    try {
      await this.#prepare()
      void this.#depart()
      return await this.#response.promise
    } finally {
      signal?.removeEventListener("abort", abort)
      for (const stop of stops) stop()
    }
  }

  async #prepare(): Promise<void> {
    await Promise.all([
      this.#session.send("Fetch.enable", { patterns: [{ urlPattern: "*" }], handleAuthRequests: true }),
      this.#session.send("Network.enable"),
      this.#session.send("Network.setCacheDisabled", { cacheDisabled: !this.#options.cached }),
      this.#session.send("Network.setBypassServiceWorker", { bypass: true }),
    ])
  }

  async #depart(): Promise<void> {
    try {
      const { errorText } = await this.#session.send(
        "Page.navigate",
        { url: this.#url },
        { timeout: this.#options.answersWithin ?? ANSWER_TIMEOUT_MS },
      )
      this.#response.reject(new Error(errorText ?? "The request ended without an answer"))
    } catch (cause) {
      this.#response.reject(cause)
    }
  }

  async #step(event: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const { requestId, responseErrorReason, responseStatusCode: status } = event
    if (responseErrorReason !== undefined) {
      this.#response.reject(new Error(`The request failed: ${responseErrorReason}`))
      await this.#end(requestId)
    } else if (status === undefined) {
      const { url, method } = event.request
      const isFirst = event.redirectedRequestId === undefined
      const step = { url, method: isFirst ? (this.#options.method ?? "GET") : method, headers: this.#headersFor(event) }
      if ((await this.#options.mayRequest?.(step)) === false) {
        this.#response.reject(new Error(`${url} may not be requested`))
        await this.#end(requestId)
      } else await this.#session.send("Fetch.continueRequest", this.#departure(requestId, step, isFirst))
    } else if (status >= 300 && status < 400 && event.responseHeaders?.some(isLocation)) {
      await this.#redirect(event)
    } else {
      const body = WITHOUT_BODY.has(status) ? undefined : await this.#readBody(event)
      this.#response.resolve(toAnswer(event, body))
      await this.#end(requestId)
    }
  }

  #headersFor({ request }: Protocol.Fetch.RequestPausedEvent): Headers {
    const headers = new Headers(request.headers)
    headers.delete(DOCUMENT_HEADER)
    headers.set("accept", "*/*")
    // Another server must not get what the caller meant for the first.
    if (new URL(request.url).origin === new URL(this.#url).origin)
      for (const [name, value] of Object.entries(this.#options.headers ?? {})) headers.set(name, value)
    return headers
  }

  #departure(requestId: string, { method, headers }: FetchStep, isFirst: boolean) {
    const { body } = this.#options
    return {
      requestId,
      interceptResponse: true,
      headers: [...headers].map(([name, value]) => ({ name, value })),
      ...(isFirst ? { method } : {}),
      ...(isFirst && body !== undefined ? { postData: Buffer.from(body).toString("base64") } : {}),
    }
  }

  async #redirect({ requestId, request, responseHeaders }: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    if (this.#options.redirect !== "error") {
      await this.#session.send("Fetch.continueResponse", { requestId })
      return
    }
    const location = responseHeaders?.find(isLocation)?.value ?? ""
    this.#response.reject(new Redirected(URL.parse(location, request.url)?.href ?? location))
    await this.#end(requestId)
  }

  async #readBody({ requestId, responseHeaders = [] }: Protocol.Fetch.RequestPausedEvent): Promise<Buffer> {
    const header = (wanted: string) => responseHeaders.find(({ name }) => name.toLowerCase() === wanted)?.value
    const announced = Number(header("content-length") ?? Number.NaN)
    const { stream } = await this.#session.send("Fetch.takeResponseBodyAsStream", { requestId })
    const bytes = await readBody(this.#session, stream, this.#options.maxBytes)
    // A connection that breaks off midway may be reported as the body's end.
    const isWhole = header("content-encoding") ? bytes.length > 0 : bytes.length === announced
    if (announced > 0 && !isWhole) throw new Error("The answer broke off")
    return bytes
  }

  async #declineSignIn(requestId: string): Promise<void> {
    const authChallengeResponse = { response: "CancelAuth" } as const
    await this.#session
      .send("Fetch.continueWithAuth", { requestId, authChallengeResponse })
      .catch(this.#response.reject)
  }

  /** The frame stays on its blank document. */
  async #end(requestId: string): Promise<void> {
    await this.#session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" })
  }
}

const isLocation = ({ name }: Protocol.Fetch.HeaderEntry): boolean => name.toLowerCase() === "location"

const toAnswer = (event: Protocol.Fetch.RequestPausedEvent, body: Buffer | undefined): WebAnswer => {
  const { request, responseStatusCode: status = 200, responseStatusText: statusText = "", responseHeaders = [] } = event
  const headers = responseHeaders.map(
    ({ name, value }) => [name, value.replace(/[^\t\x20-\x7e\x80-\xff]/g, "").trim()] as const,
  )
  return answerWith(body ?? null, { url: request.url, status, statusText, headers })
}
