import type { SessionFetchOptions, WebAnswer } from "@ferrune/engine"
import type { NativeCookie, NativeSession } from "@ferrune/platform"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { LeftOpenSites } from "../shared/session-fetch.ts"
import { fetchAsUser } from "./fetch-as-user.ts"

/** Browsers take it for as safe as an encrypted site. */
const isThisMachine = (host: string) => host === "localhost" || host === "127.0.0.1"

export const hostOf = ({ domain, url }: NativeCookie): string => domain ?? new URL(url).hostname

export const isSentTo = (cookie: NativeCookie, address: string): boolean => {
  const { hostname, pathname, protocol } = new URL(address)
  const host = hostOf(cookie)
  const isHost = host.startsWith(".") ? `.${hostname}`.endsWith(host) : hostname === host
  const isPath = pathname === cookie.path || pathname.startsWith(cookie.path.replace(/\/?$/, "/"))
  return isHost && isPath && (!cookie.secure || protocol === "https:" || isThisMachine(hostname))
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
    fetch: (url: string, options: SessionFetchOptions): Promise<WebAnswer | LeftOpenSites> =>
      fetchAsUser(session, extension, url, options),
    /** Of any site: it tells nothing of that. */
    clear: async (origin: string): Promise<void> => {
      await session.clearData(origin)
    },
  }
}
