import { fits } from "./glob.ts"

const PATTERN =
  /^(\*|https?|file|ftp|wss?|chrome-extension):\/\/(\*|(?:\*\.)?(?:\[[^\]/*]*\]|[^/:*]*))(?::(\d+|\*))?(\/.*)$/s
/** Also one that didn't go through `URL`: the host begins and ends wherever Chromium would see that. */
const ADDRESS = /^([a-z-]+):\/\/(?:[^/?#\\\s]*@)?(\[[^\]/]*\]|[^/:?#@\\\s]*)(?::(\d+))?(\/[^#]*)/s

const WEB_SCHEMES = ["http", "https", "ws", "wss"]

/** The parts of a pattern such as `https://*.example.com/*`. A damaged one has none, nor has one whose scheme is in capitals. */
export const partsOf = (pattern: string) => {
  if (pattern === "<all_urls>") return { schemes: [...WEB_SCHEMES, "file", "ftp"], host: "*", port: "*", path: "/*" }
  const [, scheme, host = "", port = "*", path = ""] = PATTERN.exec(pattern) ?? []
  if (scheme === undefined) return undefined
  const schemes = scheme === "*" ? WEB_SCHEMES : [scheme]
  return { schemes, host: host.toLowerCase(), port, path: path.toLowerCase() }
}

const parts = new Map<string, ReturnType<typeof partsOf>>()
const MAX_KEPT = 20_000

const keptPartsOf = (pattern: string) => {
  if (parts.has(pattern)) return parts.get(pattern)
  if (parts.size > MAX_KEPT) parts.clear()
  const own = partsOf(pattern)
  parts.set(pattern, own)
  return own
}

const isHost = (wanted: string, host: string): boolean =>
  wanted === "*" || wanted === host || (wanted.startsWith("*.") && `.${host}`.endsWith(wanted.slice(1)))

export const matchesPattern = (pattern: string, url: string): boolean => {
  const wanted = keptPartsOf(pattern)
  if (wanted === undefined) return false
  const [, scheme = "", host = "", port, path = ""] = ADDRESS.exec(url.toLowerCase()) ?? []
  return (
    wanted.schemes.includes(scheme) &&
    isHost(wanted.host, host) &&
    (wanted.port === "*" || wanted.port === port) &&
    // The folder itself belongs to what lies in it, also without its last slash.
    (fits(wanted.path, path) || wanted.path === `${path}/*`)
  )
}

const STORE_HOST = "chromewebstore.google.com"

/** Where the pages are that install extensions. */
export const STORE_ORIGIN = `https://${STORE_HOST}`

/** No extension gets into these pages, whatever it was granted: it would install others in the user's name. */
export const isStore = (url: string): boolean => URL.parse(url)?.hostname === STORE_HOST

/** Whether an extension with these patterns gets there. */
export const isOpenTo = (patterns: ReadonlyArray<string>, url: string): boolean =>
  !isStore(url) && patterns.some((pattern) => matchesPattern(pattern, url))
