import type { SessionFetchOptions, WebAnswer } from "@ferrune/engine"
import type { NativeCookie, NativeSession } from "@ferrune/platform"
import { fetchAsUser } from "../fetch-as-user.ts"
import type { LoadedExtension } from "../loaded-extension.ts"
import type { LeftOpenSites } from "../shared/session-fetch.ts"

/** What the profile keeps of sites, in the hands of one extension. */
export interface SiteData {
  /** Fails where the extension may not reach the site. */
  readonly check: (url: string) => void
  readonly cookies: () => Promise<ReadonlyArray<NativeCookie>>
  readonly hasCookies: (url: string) => Promise<boolean>
  readonly setCookie: (cookie: NativeCookie) => Promise<void>
  readonly fetch: (url: string, options: SessionFetchOptions) => Promise<WebAnswer | LeftOpenSites>
  /** Of any site: it tells nothing of that. */
  readonly clear: (origin: string) => Promise<void>
}

export const handData = (session: NativeSession, extension: LoadedExtension): SiteData => {
  const check = (url: string) => {
    const address = URL.parse(url)?.href
    if (address === undefined) throw new Error(`Invalid url: "${url}".`)
    if (!extension.reaches(address)) throw new Error(`No host permissions for cookies at url: "${url}".`)
  }
  return {
    check,
    cookies: async () => (await session.cookies()).filter(({ url }) => extension.reaches(url)),
    hasCookies: async (url) => extension.reaches(url) && session.hasCookies(url),
    setCookie: async (cookie) => {
      check(cookie.url)
      await session.setCookie(cookie)
    },
    fetch: (url, options) => fetchAsUser(session, extension, url, options),
    clear: async (origin) => {
      await session.clearData(origin)
    },
  }
}
