/** Suffixes under which unrelated owners register their sites: none of them is one site. */
export const SHARED_SUFFIXES: ReadonlyArray<string> = [
  "co.uk",
  "org.uk",
  "ac.uk",
  "gov.uk",
  "com.au",
  "net.au",
  "org.au",
  "co.jp",
  "ne.jp",
  "co.nz",
  "com.br",
  "com.cn",
  "com.mx",
  "com.tr",
  "com.sg",
  "co.in",
  "co.za",
  "github.io",
  "gitlab.io",
  "pages.dev",
  "vercel.app",
  "netlify.app",
  "herokuapp.com",
  "appspot.com",
  "web.app",
  "blogspot.com",
]

const WEB_HOST = /^https?:\/\/(?:[^/?#@]*@)?(\[[^\]/]*\]|[^/?#:]*)/i
const BOOSTABLE_HOST = /^(?:localhost|\[[0-9a-f:.]+\]|[a-z0-9-]+(?:\.[a-z0-9-]+)+)$/i

/** The site that a web address belongs to, without a leading "www."; null for other addresses. */
export const boostHostOf = (address: string): string | null => {
  const host = WEB_HOST.exec(address.trim())?.[1]?.toLowerCase().replace(/\.$/, "")
  return host ? host.replace(/^www\./, "") : null
}

/** Whether a host can carry a boost or a mod's site content. */
export const isBoostableHost = (host: string): boolean =>
  BOOSTABLE_HOST.test(host) && !SHARED_SUFFIXES.includes(host.toLowerCase())

/** The site that a boost for this address would be for; null where none can be. */
export const boostHostFor = (address: string): string | null => {
  const host = boostHostOf(address)
  return host !== null && isBoostableHost(host) ? host : null
}

/** Whether a host is the site itself or one of its subdomains. */
export const coversHost = (site: string, host: string): boolean => host === site || host.endsWith(`.${site}`)
