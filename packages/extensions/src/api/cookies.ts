/*
 * Answers the `cookies` calls of extensions from the cookies that the caller's `data` gives. The
 * reading calls go through `find`, which filters by whatever the extension named and puts the
 * longest path first, and the results leave in the shape of `describeCookie`. Setting and removing
 * both write with `setCookie`; setting then reads the cookie back to describe what is really
 * there. There is a single store, and `find` refuses the id of another before it looks at a
 * cookie.
 */
import { isIP } from "node:net"
import type { NativeCookie } from "@ferrune/platform"
import { hostOf, isSentTo } from "../gate/site-data.ts"
import type { ApiFunctions, Caller } from "./api.ts"

type PartitionKey = NonNullable<NativeCookie["partitionKey"]>

interface Wanted {
  readonly url?: string
  readonly name?: string
  readonly domain?: string
  readonly path?: string
  readonly secure?: boolean
  readonly session?: boolean
  readonly storeId?: string
  readonly partitionKey?: Partial<PartitionKey>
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
  ...(cookie.partitionKey && { partitionKey: cookie.partitionKey }),
})

const isWithin = (host: string, domain: string): boolean => `.${host}`.endsWith(`.${domain.replace(/^\./, "")}`)

/** Without a key, those of no partition are meant; with an empty one, all. */
const isInPartition = ({ partitionKey }: NativeCookie, wanted: Wanted["partitionKey"]): boolean => {
  // A key without a site lets every cookie through, with or without a partition, and its
  // `hasCrossSiteAncestor` is not looked at.
  if (wanted?.topLevelSite === undefined) return wanted !== undefined || partitionKey === undefined
  if (partitionKey === undefined) return false
  // `URL.parse` gives null where `new URL` would throw, so a site that can't be read matches
  // nothing instead of failing the whole search.
  const [asked, own] = [URL.parse(wanted.topLevelSite), URL.parse(partitionKey.topLevelSite)]
  return (
    asked !== null &&
    asked.protocol === own?.protocol &&
    isWithin(asked.hostname, own.hostname) &&
    [undefined, partitionKey.hasCrossSiteAncestor].includes(wanted.hasCrossSiteAncestor)
  )
}

const checkStore = ({ storeId = STORE }: Wanted) => {
  if (storeId !== STORE) throw new Error(`Invalid cookie store id: "${storeId}".`)
}

/**
 * A condition that is undefined excludes nothing. The order matters to callers that take only the
 * first: with cookies at `/` and `/shop` they get the one at `/shop`.
 */
const find = async (cookies: Promise<ReadonlyArray<NativeCookie>>, wanted: Wanted) => {
  checkStore(wanted)
  return (await cookies)
    .filter((cookie) => {
      const { url, name, domain, path, secure } = wanted
      const host = hostOf(cookie).replace(/^\./, "")
      return (
        (url === undefined || isSentTo(cookie, url)) &&
        (name === undefined || name === cookie.name) &&
        (domain === undefined || isWithin(host, domain)) &&
        isInPartition(cookie, wanted.partitionKey) &&
        (path === undefined || path === cookie.path) &&
        (secure === undefined || secure === cookie.secure) &&
        (wanted.session === undefined || wanted.session === (cookie.expirationDate === undefined))
      )
    })
    .toSorted((a, b) => b.path.length - a.path.length)
}

const keyFor = (
  hostname: string,
  topLevelSite: string,
  { hasCrossSiteAncestor = !isWithin(hostname, URL.parse(topLevelSite)?.hostname ?? "") }: Partial<PartitionKey>,
): PartitionKey => ({ topLevelSite, hasCrossSiteAncestor })

const set = async (caller: Caller, cookie: NewCookie) => {
  // This comes before the address is parsed or anything is written, so when it throws, no cookie
  // has changed.
  caller.data.check(cookie.url)
  const { url, name = "", value = "", domain, path, secure, httpOnly, expirationDate, sameSite, partitionKey } = cookie
  const refusal = `Failed to parse or set cookie named "${name}".`
  const { hostname } = new URL(url)
  if (domain !== undefined && !isWithin(hostname, domain)) throw new Error(refusal)
  // Names such as `localhost` and IP addresses have no subdomains to share a cookie with, so their
  // domain is passed on as it came, without an added dot.
  const hasNeighbours = hostname.includes(".") && isIP(hostname) === 0
  const setting = caller.data.setCookie({
    url,
    name,
    value,
    path: path ?? "/",
    secure: secure ?? false,
    httpOnly: httpOnly ?? false,
    sameSite: sameSite ?? "unspecified",
    // Without the dot, the protocol takes it for the host alone.
    ...(domain === undefined ? {} : { domain: hasNeighbours ? `.${domain.replace(/^\./, "")}` : domain }),
    ...(expirationDate === undefined ? {} : { expirationDate }),
    ...(partitionKey?.topLevelSite ? { partitionKey: keyFor(hostname, partitionKey.topLevelSite, partitionKey) } : {}),
  })
  await setting.catch((cause: unknown) => {
    throw new Error(refusal, { cause })
  })
  // The partition key has to be handed on, since `find` without one sees only cookies of no
  // partition. When no such cookie is there afterwards, the answer is undefined.
  const [made] = await find(caller.data.cookiesAt(url), { url, name, ...(partitionKey && { partitionKey }) })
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
    // The found cookie's own fields are repeated so that the write meets the same cookie, and an
    // expiry near the start of 1970 has long passed, which ends it. The answer is the same when
    // nothing was found.
    if (found) await caller.data.setCookie({ ...found, url: wanted.url, value: "", expirationDate: 1 })
    return { url: wanted.url, name: wanted.name, storeId: STORE }
  },
  "cookies.getAllCookieStores": ({ tabs }) => [{ id: STORE, tabIds: tabs.listed().map(({ id }) => id) }],
}
