import type { Cookie, Session, SessionFailed } from "@ferrune/engine"
import { Effect } from "effect"

const hostOf = (url: string): string => URL.parse(url)?.hostname ?? ""

const domainOf = (cookie: Cookie): string => cookie.domain?.replace(/^\./, "") ?? hostOf(cookie.url)

const sendsTo = (cookie: Cookie, host: string): boolean => {
  const domain = domainOf(cookie)
  if (domain === "") return false
  return host === domain || (cookie.domain !== undefined && host.endsWith(`.${domain}`))
}

/** The cookies that the address's host gets. */
export const cookiesForUrl = (cookies: ReadonlyArray<Cookie>, url: string): ReadonlyArray<Cookie> =>
  cookies.filter((cookie) => sendsTo(cookie, hostOf(url)))

const keyOf = (cookie: Cookie): string =>
  [cookie.name, cookie.domain === undefined ? "host" : "domain", domainOf(cookie), cookie.path].join(";")

/** The cookies of `from` that `into` has none of the same name and place for. */
const missingCookies = (from: ReadonlyArray<Cookie>, into: ReadonlyArray<Cookie>): ReadonlyArray<Cookie> => {
  const known = new Set(into.map(keyOf))
  return from.filter((cookie) => !known.has(keyOf(cookie)))
}

type CookieJar = Pick<Session, "cookiesFor" | "setCookie">

/** Gives a site's cookies to another session. "Fill" leaves the ones that are there. */
export const carryCookies = Effect.fn("carryCookies")(function* (
  from: CookieJar,
  into: CookieJar,
  url: string,
  mode: "Replace" | "Fill",
): Effect.fn.Return<void, SessionFailed> {
  const carried = yield* from.cookiesFor(url)
  const cookies = mode === "Fill" ? missingCookies(carried, yield* into.cookiesFor(url)) : carried
  yield* Effect.forEach(
    cookies,
    (cookie) =>
      Effect.catchTag(into.setCookie(cookie), "SessionFailed", ({ cause }) =>
        Effect.logDebug("Could not carry a cookie", cookie.name, cause),
      ),
    { concurrency: 8, discard: true },
  )
})
