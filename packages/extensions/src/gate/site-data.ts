import type { SessionFetchOptions, WebAnswer } from "@ferrune/engine"
import { type NativeCookie, type NativeSession, Redirected } from "@ferrune/platform"
import { isOwnMachine } from "@ferrune/platform/shared/own-machine.ts"
import { fetchAsUser } from "../extension/fetch-as-user.ts"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { SITE_KINDS } from "../shared/data-kinds.ts"
import type { LeftOpenSites } from "../shared/session-fetch.ts"

/** It was not to follow. */
interface LedElsewhere {
  readonly to: string
}

type SiteKind = keyof typeof SITE_KINDS

/** Sites fetch these anew, and Chromium can't clear them by their time. */
const FETCHED: ReadonlySet<SiteKind> = new Set(["cacheStorage", "serviceWorkers"])

export const hostOf = ({ domain, url }: NativeCookie): string => domain ?? new URL(url).hostname

export const isSentTo = (cookie: NativeCookie, address: string): boolean => {
  const { hostname, pathname, protocol } = new URL(address)
  const host = hostOf(cookie)
  const isHost = host.startsWith(".") ? `.${hostname}`.endsWith(host) : hostname === host
  const isPath = pathname === cookie.path || pathname.startsWith(cookie.path.replace(/\/?$/, "/"))
  return isHost && isPath && (!cookie.secure || protocol === "https:" || isOwnMachine(hostname))
}

export type SiteData = ReturnType<typeof handData>

/** What the profile keeps of sites, in the hands of one extension. */
export const handData = (session: NativeSession, extension: LoadedExtension) => {
  const check = (url: string) => {
    const address = URL.parse(url)?.href
    if (address === undefined) throw new Error(`Invalid url: "${url}".`)
    if (!extension.reaches(address)) throw new Error(`No host permissions for cookies at url: "${url}".`)
  }
  return {
    /** Fails where the extension may not reach the site. */
    check,
    cookies: async (): Promise<ReadonlyArray<NativeCookie>> =>
      (await session.cookies()).filter(({ url }) => extension.reaches(url)),
    /** Those of a site that it may reach, be they its neighbours' too. */
    cookiesAt: async (url: string): Promise<ReadonlyArray<NativeCookie>> => {
      check(url)
      return (await session.cookies()).filter((cookie) => isSentTo(cookie, url))
    },
    /** As the header of a request carries them. */
    cookiesFor: async (url: string): Promise<string> => (extension.reaches(url) ? session.cookiesFor(url) : ""),
    setCookie: async (cookie: NativeCookie): Promise<void> => {
      check(cookie.url)
      await session.setCookie(cookie)
    },
    fetch: (url: string, options: SessionFetchOptions): Promise<WebAnswer | LeftOpenSites | LedElsewhere> =>
      fetchAsUser(session, extension, url, options).catch((cause: unknown) => {
        if (cause instanceof Redirected) return { to: cause.to }
        throw cause
      }),
    /** Of any site: it tells nothing of that. */
    clear: async (kinds: ReadonlyArray<SiteKind>, since: number, origins?: ReadonlyArray<string>): Promise<void> => {
      const clear = (some: ReadonlyArray<SiteKind>, origin?: string) =>
        some.length > 0 &&
        session.clearData(
          origin,
          some.map((kind) => SITE_KINDS[kind]),
        )
      if (origins) await Promise.all(origins.map((origin) => clear(kinds, new URL(origin).origin)))
      else {
        const timed = kinds.filter((kind) => !FETCHED.has(kind))
        if (timed.length > 0) await session.clearSince(since, Object.fromEntries(timed.map((kind) => [kind, true])))
        await clear(kinds.filter((kind) => FETCHED.has(kind)))
      }
    },
  }
}
