import type { NativeCookie } from "@ferrune/platform"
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

/** Browsers take it for as safe as an encrypted site. */
const isThisMachine = (host: string) => host === "localhost" || host === "127.0.0.1"

const hostOf = ({ domain, url }: NativeCookie): string => domain ?? new URL(url).hostname

const isFor = (cookie: NativeCookie, address: string): boolean => {
  const { hostname, pathname, protocol } = new URL(address)
  const host = hostOf(cookie)
  const isHost = host.startsWith(".") ? `.${hostname}`.endsWith(host) : hostname === host
  const isPath = pathname === cookie.path || pathname.startsWith(cookie.path.replace(/\/?$/, "/"))
  return isHost && isPath && (!cookie.secure || protocol === "https:" || isThisMachine(hostname))
}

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

const find = async ({ data }: Caller, wanted: Wanted) => {
  checkStore(wanted)
  return (await data.cookies())
    .filter((cookie) => {
      const { url, name, domain, path, secure } = wanted
      const host = hostOf(cookie).replace(/^\./, "")
      const isWithin = domain === undefined || `.${host}`.endsWith(`.${domain.replace(/^\./, "")}`)
      return (
        (url === undefined || isFor(cookie, url)) &&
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
  const [made] = await find(caller, { url, name })
  return made && describeCookie(made)
}

export const COOKIES_API: ApiFunctions = {
  "cookies.get": async (caller, wanted: Wanted & { url: string }) => {
    caller.data.check(wanted.url)
    const [found] = await find(caller, wanted)
    return found ? describeCookie(found) : null
  },
  "cookies.getAll": async (caller, wanted: Wanted = {}) => (await find(caller, wanted)).map(describeCookie),
  "cookies.set": set,
  "cookies.remove": async (caller, wanted: Wanted & { url: string; name: string }) => {
    caller.data.check(wanted.url)
    const [found] = await find(caller, wanted)
    if (found) await caller.data.setCookie({ ...found, value: "", expirationDate: 1 })
    return { url: wanted.url, name: wanted.name, storeId: STORE }
  },
  "cookies.getAllCookieStores": ({ tabs }) => [{ id: STORE, tabIds: tabs.listed().map(({ id }) => id) }],
}
