import type { Protocol } from "devtools-protocol"

/** A cookie as it is set and listed. `domain` is absent for one that only its own host gets. */
export interface NativeCookie {
  readonly url: string
  readonly name: string
  readonly value: string
  readonly domain?: string
  readonly path: string
  readonly secure: boolean
  readonly httpOnly: boolean
  /** Seconds since 1970; absent for a cookie that ends with the browser. */
  readonly expirationDate?: number
  readonly sameSite: "unspecified" | "no_restriction" | "lax" | "strict"
  /** Of one that a site gets only below this other one. */
  readonly partitionKey?: Protocol.Network.CookiePartitionKey
}

const SAME_SITE = { no_restriction: "None", lax: "Lax", strict: "Strict" } as const
const SAME_SITE_READ = { None: "no_restriction", Lax: "lax", Strict: "strict" } as const

export const toNativeCookie = (cookie: Protocol.Network.Cookie): NativeCookie => {
  const { name, value, domain, path, secure, httpOnly, session, expires, sameSite, partitionKey } = cookie
  return {
    url: `${secure ? "https" : "http"}://${domain.replace(/^\./, "")}${path}`,
    name,
    value,
    ...(domain.startsWith(".") ? { domain } : {}),
    path,
    secure,
    httpOnly,
    ...(session ? {} : { expirationDate: expires }),
    sameSite: sameSite ? SAME_SITE_READ[sameSite] : "unspecified",
    ...(partitionKey && { partitionKey }),
  }
}

export const toProtocolCookie = (cookie: NativeCookie): Protocol.Network.SetCookieRequest => {
  const { url, name, value, domain, path, secure, httpOnly, expirationDate, sameSite, partitionKey } = cookie
  return {
    url,
    name,
    value,
    path,
    secure,
    httpOnly,
    ...(domain === undefined ? {} : { domain }),
    ...(expirationDate === undefined ? {} : { expires: expirationDate }),
    ...(sameSite === "unspecified" ? {} : { sameSite: SAME_SITE[sameSite] }),
    ...(partitionKey && { partitionKey }),
  }
}
