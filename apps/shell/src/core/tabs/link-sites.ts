import { isWebLink } from "../../process/web-link.ts"

/** What a page may never open in a new tab or window. */
const NOT_FROM_PAGES: ReadonlySet<string> = new Set([
  "file:",
  "javascript:",
  "data:",
  "view-source:",
  "chrome:",
  "devtools:",
])

/** Second-level labels that belong to a country's suffix. */
const COUNTRY_SECOND_LEVEL: ReadonlySet<string> = new Set([
  "co",
  "com",
  "net",
  "org",
  "gov",
  "edu",
  "ac",
  "ne",
  "or",
  "go",
])

export const opensFromPage = (address: string): boolean => {
  const scheme = URL.parse(address)?.protocol
  return address === "" || (scheme !== undefined && !NOT_FROM_PAGES.has(scheme))
}

export const registrableSiteOf = (address: string): string | null => {
  if (!isWebLink(address)) return null
  const host = new URL(address).hostname
  if (/^[\d.]+$/.test(host) || host.startsWith("[")) return host
  const labels = host.split(".")
  const [second = "", last = ""] = labels.slice(-2)
  const underCountry = last.length === 2 && labels.length > 2 && COUNTRY_SECOND_LEVEL.has(second)
  return labels.slice(underCountry ? -3 : -2).join(".")
}

/** Whether a link stays on its site; addresses that are no site's always do. */
export const sameSite = (from: string, to: string): boolean => {
  const site = registrableSiteOf(to)
  return site === null || site === registrableSiteOf(from)
}

const ADDRESS_ESCAPES: Readonly<Record<string, string>> = { " ": "%20", "(": "%28", ")": "%29" }

export const markdownLink = (title: string, address: string): string => {
  const text = (title.trim() || address).replace(/[\\[\]]/g, "\\$&")
  return `[${text}](${address.replace(/[ ()]/g, (character) => ADDRESS_ESCAPES[character] ?? character)})`
}
