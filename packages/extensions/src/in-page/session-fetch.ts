import { withoutFragment } from "@ferrune/platform/shared/without-fragment.ts"
import { API_TAG } from "../shared/api-script.ts"
import { type FetchedAnswer, type LeftOpenSites, REDIRECT_KEPT, type SentFetch } from "../shared/session-fetch.ts"
import type { Call } from "./calls.ts"

const CHUNK = 0x8000
const WITHOUT_BODY = [101, 204, 205, 304]

const textOf = (bytes: Uint8Array): string => {
  let text = ""
  for (let at = 0; at < bytes.length; at += CHUNK) text += String.fromCharCode(...bytes.subarray(at, at + CHUNK))
  return btoa(text)
}

const describe = async (request: Request): Promise<SentFetch> => {
  const { url, method, credentials, redirect } = request
  const bytes = request.body ? new Uint8Array(await request.clone().arrayBuffer()) : undefined
  const headers = Object.fromEntries(request.headers)
  return { url, method, headers, credentials, redirect, ...(bytes ? { body: textOf(bytes) } : {}) }
}

const responseOf = ({ url, status, statusText, headers, body }: FetchedAnswer, asked: string): Response => {
  if (status === REDIRECT_KEPT)
    return Object.defineProperties(Response.error(), { url: { value: url }, type: { value: "opaqueredirect" } })
  const bytes = Uint8Array.from(atob(body), (letter) => letter.charCodeAt(0))
  const response = new Response(WITHOUT_BODY.includes(status) ? null : bytes, {
    status,
    statusText,
    headers: headers.map(([name, value]): [string, string] => [name, value]),
  })
  const isRedirected = withoutFragment(url) !== withoutFragment(asked)
  return Object.defineProperties(response, {
    url: { value: url },
    redirected: { value: isRedirected },
    type: { value: "basic" },
  })
}

/** A page of the extension's own that is read and not shown, as it came. */
const asTemplate = async (response: Response): Promise<Response> => {
  const { url, type } = response
  const text = (await response.text()).replace(API_TAG, "")
  return Object.defineProperties(new Response(text, response), { url: { value: url }, type: { value: type } })
}

/**
 * What the extension requests itself goes out with the cookies of its profile, where it may reach the site. Other requests need us
 * only where that `isForAll`: to a page that is a stranger for Chromium nothing else would be answered, and rules may change any.
 * What is left to Chromium goes without cookies, unless this `isInProfile`: elsewhere they lie together for all profiles.
 */
export const fetchWithCookies = (call: Call, isForAll: boolean, isInProfile: boolean): void => {
  const native = globalThis.fetch.bind(globalThis)
  const leave = (request: Request): Promise<Response> => {
    // Whatever is changed in a request, Chromium forgets who sent it.
    const { referrer, referrerPolicy } = request
    return isInProfile ? native(request) : native(request, { credentials: "omit", referrer, referrerPolicy })
  }
  const run = async (request: Request): Promise<Response> => {
    const isOwnFile = request.url.startsWith(`${location.origin}/`)
    if (isOwnFile && /\.html?$/i.test(new URL(request.url).pathname)) return asTemplate(await native(request))
    const isPlain = request.credentials === "omit" && !isForAll
    if (!/^https?:/.test(request.url) || isOwnFile || isPlain) return native(request)
    const aborted = new Promise<never>((_, reject) => {
      request.signal.addEventListener("abort", () => reject(request.signal.reason), { once: true })
    })
    request.signal.throwIfAborted()
    const asked = describe(request).then((sent) => call("session.fetch", [sent]))
    const answer = await Promise.race([asked, aborted]).catch((cause: unknown) => {
      request.signal.throwIfAborted()
      throw new TypeError("Failed to fetch", { cause })
    })
    if (answer === undefined) return leave(request)
    const found = answer as FetchedAnswer | LeftOpenSites
    if (!("next" in found)) return responseOf(found, request.url)
    // Chromium decides whether the extension may read it, as for any stranger.
    if (!/^(GET|HEAD)$/.test(request.method)) throw new TypeError("Failed to fetch")
    return native(found.next, { method: request.method, credentials: "omit", signal: request.signal })
  }
  globalThis.fetch = async (input, init) => run(new Request(input, init))
}
