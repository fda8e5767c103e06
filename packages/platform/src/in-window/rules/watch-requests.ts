/*
 * Tells the main process which requests of a page its extensions listen for, without holding any
 * of them up. Each watch replaces the frame's earlier one and makes a single interceptor for all
 * listeners, asking for headers and bodies only if some listener wants them. An event is matched
 * against the listeners, described once for all that take it, and queued; the queue is shared by
 * all frames and emitted in short batches.
 */
import { matchesPattern } from "../../shared/address-pattern.ts"
import type { RequestListener, SeenRequest } from "../../shared/seen-request.ts"
import { frameOf } from "../pages/shown-frames.ts"
import { emit, register } from "../registry.ts"
import { askersIn, isDocument } from "./askers.ts"
import { openPolicies } from "./policies.ts"
import { type RequestEvent, typeOf } from "./request-event.ts"

interface WatchedPage {
  readonly frame: string
  readonly page: number
  readonly partition: string
  /** What the page shows. */
  readonly url: string
  readonly listeners: ReadonlyArray<RequestListener>
}

interface Body {
  readonly formData?: object
  readonly raw?: ReadonlyArray<{ readonly bytes?: ArrayBuffer; readonly file?: string }>
}

const TELL_AFTER_MS = 10
const MOST_BODY_BYTES = 1_000_000

let seen: Array<SeenRequest> = []

const tell = (request: SeenRequest): void => {
  // The first request of a batch starts the timer, and those of the next 10 ms go along in the
  // order they came.
  if (seen.length === 0)
    setTimeout(() => {
      emit("requests.seen", seen)
      seen = []
    }, TELL_AFTER_MS)
  seen.push(request)
}

const base64 = (bytes: ArrayBuffer): string => {
  let text = ""
  // Byte by byte, because spreading up to a million arguments into one call could exceed the
  // engine's limit. Longer bodies are cut: 1,000,000 bytes become 1,333,336 characters of base64.
  for (const byte of new Uint8Array(bytes, 0, Math.min(bytes.byteLength, MOST_BODY_BYTES)))
    text += String.fromCharCode(byte)
  return btoa(text)
}

/** Bytes travel as base64 text. */
const bodyOf = ({ formData, raw }: Body): object =>
  formData ? { formData } : { raw: raw?.map(({ bytes, file }) => (bytes ? { bytes: base64(bytes) } : { file })) }

/**
 * A listener without types or without a page takes any, but one with an empty list of addresses
 * takes nothing.
 */
const takes = (listener: RequestListener, url: string, type: string, page: number): boolean =>
  (listener.types?.includes(type) ?? true) &&
  (listener.page === undefined || listener.page === page) &&
  listener.urls.some((pattern) => matchesPattern(pattern, url))

const describe = (
  event: RequestEvent,
  { withHeaders, withBody }: Pick<RequestListener, "withHeaders" | "withBody">,
) => {
  const { request, response } = event
  // The body is there only if the interceptor asked for it, and RequestEvent doesn't declare it.
  const { body } = request as { readonly body?: Body }
  // The members are read by name, since they aren't enumerable and spreading the response would
  // copy none of them. The three taken out here are added below under other names or only on a
  // condition.
  const { headers, redirectURL, auth, ...answer } = {
    statusCode: response?.statusCode,
    statusLine: response?.statusLine,
    fromCache: response?.fromCache,
    ip: response?.ip,
    headers: response?.headers,
    redirectURL: response?.redirectURL,
    auth: response?.auth,
  }
  return {
    ...answer,
    ...(redirectURL === undefined ? {} : { redirectUrl: redirectURL }),
    ...(auth
      ? { auth: { isProxy: auth.isProxy, scheme: auth.scheme, realm: auth.realm, challenger: auth.challenger } }
      : {}),
    ...(event.error === undefined ? {} : { error: event.error }),
    ...(withHeaders && request.headers ? { requestHeaders: [...request.headers] } : {}),
    ...(withHeaders && headers ? { responseHeaders: [...headers] } : {}),
    ...(withBody && body ? { requestBody: bodyOf(body) } : {}),
  }
}

/**
 * How to end the present watch of each frame.
 */
const stops = new Map<string, () => void>()

const unwatch = (frame: string): void => {
  stops.get(frame)?.()
  stops.delete(frame)
}

const watch = ({ frame, page, partition, url, listeners }: WatchedPage): void => {
  // Ends the earlier watch even if the new list is empty, so an empty list is the way to stop.
  unwatch(frame)
  if (listeners.length === 0) return
  const element = frameOf(frame)
  const withHeaders = listeners.some((listener) => listener.withHeaders)
  // Chromium then tells of an answer before that waits anywhere, and it would be too late to begin with its policy.
  if (withHeaders) openPolicies({ frame, partition })
  const interceptor = element.request.createWebRequestInterceptor({
    urlPatterns: ["*://*/*"],
    blocking: false,
    ...(withHeaders ? { includeHeaders: "all" } : {}),
    ...(listeners.some(({ withBody }) => withBody) ? { includeRequestBody: true } : {}),
  })
  const askers = askersIn(frame, url)
  const hear = (name: string) => (plain: Event) => {
    const event = plain as RequestEvent
    const { id: requestId, url: address, method } = event.request
    const type = typeOf(event.request)
    const { url: asker, doubts } = askers.of(event)
    // Noted before the listeners are matched, so that the askers learn of a document that no
    // extension listens for.
    if (name === "beforerequest" && isDocument(type)) askers.expect(event)
    const told = listeners.filter((one) => one.event === name && takes(one, address, type, page))
    if (told.length === 0 || /^https:\/\/[^/]*\.invalid\//.test(address)) return
    const extensions = [...new Set(told.map(({ extension }) => extension))]
    // One message serves all extensions it names, so it holds headers or a body as soon as one of
    // the matching listeners wants them.
    const wanted = {
      withHeaders: told.some(({ withHeaders }) => withHeaders),
      withBody: told.some(({ withBody }) => withBody),
    }
    const { frameId, parentFrameId, documentLifecycle } = event
    const place = { frameId, parentFrameId, documentLifecycle, asker, doubts, timeStamp: Date.now() }
    tell({
      frame,
      event: name,
      extensions,
      requestId,
      url: address,
      method,
      type,
      ...place,
      ...describe(event, wanted),
    })
  }
  // "beforerequest" is heard whether or not a listener names it, because the askers depend on it.
  // The set keeps a name shared by several listeners from being heard twice.
  const heard = [...new Set(["beforerequest", ...listeners.map(({ event }) => event)])].map(
    (name) => [name, hear(name)] as const,
  )
  for (const [name, listener] of heard) interceptor.addEventListener(name, listener)
  // Removing needs the very functions that were added, which is why the pairs are kept in a list.
  stops.set(frame, () => {
    for (const [name, listener] of heard) interceptor.removeEventListener(name, listener)
  })
  element.addEventListener("removed", () => unwatch(frame), { once: true })
}

export const functions = register({ "requests.watch": watch })
