import type { NativeCookie } from "@ferrune/platform"
import { hostOf, isSentTo } from "../gate/site-data.ts"
import type { ApiFunctions, Caller } from "./api.ts"

interface Wanted {
  readonly url?: string
  readonly name?: string
  readonly domain?: string
  readonly path?: string
  readonly secure?: boolean
  readonly session?: boolean
  readonly storeId?: string
}

interface NewCookie extends Wanted {
  readonly url: string
  readonly value?: string
  readonly httpOnly?: boolean
  readonly expirationDate?: number
  readonly sameSite?: NativeCookie["sameSite"]
}

const STORE = "0"

/** As extensions see it. */
export const describeCookie = (cookie: NativeCookie) => ({
  name: cookie.name,
  value: cookie.value,
  domain: hostOf(cookie),
  hostOnly: cookie.domain === undefined,
  path: cookie.path,
  secure: cookie.secure,
  httpOnly: cookie.httpOnly,
  sameSite: cookie.sameSite,
  session: cookie.expirationDate === undefined,
  ...(cookie.expirationDate === undefined ? {} : { expirationDate: cookie.expirationDate }),
  storeId: STORE,
})

const checkStore = ({ storeId = STORE }: Wanted) => {
  if (storeId !== STORE) throw new Error(`Invalid cookie store id: "${storeId}".`)
}

const find = async (cookies: Promise<ReadonlyArray<NativeCookie>>, wanted: Wanted) => {
  checkStore(wanted)
  return (await cookies)
    .filter((cookie) => {
      const { url, name, domain, path, secure } = wanted
      const host = hostOf(cookie).replace(/^\./, "")
      const isWithin = domain === undefined || `.${host}`.endsWith(`.${domain.replace(/^\./, "")}`)
      return (
        (url === undefined || isSentTo(cookie, url)) &&
        (name === undefined || name === cookie.name) &&
        isWithin &&
        (path === undefined || path === cookie.path) &&
        (secure === undefined || secure === cookie.secure) &&
        (wanted.session === undefined || wanted.session === (cookie.expirationDate === undefined))
      )
    })
    .toSorted((a, b) => b.path.length - a.path.length)
}

const set = async (caller: Caller, cookie: NewCookie) => {
  caller.data.check(cookie.url)
  const { url, name = "", value = "", domain, path, secure, httpOnly, expirationDate, sameSite } = cookie
  const refusal = `Failed to parse or set cookie named "${name}".`
  if (domain !== undefined && !`.${new URL(url).hostname}`.endsWith(`.${domain.replace(/^\./, "")}`))
    throw new Error(refusal)
  const setting = caller.data.setCookie({
    url,
    name,
    value,
    path: path ?? "/",
    secure: secure ?? false,
    httpOnly: httpOnly ?? false,
    sameSite: sameSite ?? "unspecified",
    ...(domain === undefined ? {} : { domain }),
    ...(expirationDate === undefined ? {} : { expirationDate }),
  })
  await setting.catch((cause: unknown) => {
    throw new Error(refusal, { cause })
  })
  const [made] = await find(caller.data.cookiesAt(url), { url, name })
  return made && describeCookie(made)
}

export const COOKIES_API: ApiFunctions = {
  "cookies.get": async (caller, wanted: Wanted & { url: string }) => {
    const [found] = await find(caller.data.cookiesAt(wanted.url), wanted)
    return found ? describeCookie(found) : null
  },
  "cookies.getAll": async (caller, wanted: Wanted = {}) =>
    (await find(caller.data.cookies(), wanted)).map(describeCookie),
  "cookies.set": set,
  "cookies.remove": async (caller, wanted: Wanted & { url: string; name: string }) => {
    const [found] = await find(caller.data.cookiesAt(wanted.url), wanted)
    if (found) await caller.data.setCookie({ ...found, url: wanted.url, value: "", expirationDate: 1 })
    return { url: wanted.url, name: wanted.name, storeId: STORE }
  },
  "cookies.getAllCookieStores": ({ tabs }) => [{ id: STORE, tabIds: tabs.listed().map(({ id }) => id) }],
}
