/** Tells whether an address matches one pattern, such as `https://*.example.com/*`. Damaged patterns match nothing. */
type AddressTest = (url: string) => boolean

const PATTERN = /^(\*|https?|file|ftp|wss?|chrome-extension):\/\/(\*|(?:\*\.)?[^/*]*)(\/.*)$/

export const isPattern = (pattern: string): boolean => pattern === "<all_urls>" || PATTERN.test(pattern)

/** What an extension may reach, it may reach whole: a path in such a pattern counts for nothing. */
export const withoutPath = (pattern: string): string => pattern.replace(/^([^:]+:\/\/[^/]*\/).*$/s, "$1*")

/** Files are none, nor is what the browser or an extension shows under a reserved host. */
export const isSite = (url: string): boolean =>
  /^(?:https?|wss?):\/\/(?![^/?#]*\.invalid(?::\d+)?(?:[/?#]|$))/i.test(url)

const quote = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&")

const tests = new Map<string, AddressTest>()
const MAX_KEPT = 20_000

/** As the source of a regular expression, for addresses without their fragment. */
export const patternSource = (pattern: string): string => {
  if (pattern === "<all_urls>") return "^(?:https?|file|ftp|wss?):"
  const [, scheme, place = "", path = ""] = PATTERN.exec(pattern) ?? []
  if (scheme === undefined) return "(?!)"
  const [host = "", port] = place.split(/:(?=\d+$|\*$)/)
  const hosts = host === "*" ? "[^/:]*" : host.startsWith("*.") ? `(?:[^/:]+\\.)?${quote(host.slice(2))}` : quote(host)
  const ports = port === undefined || port === "*" ? "(?::\\d+)?" : `:${port}`
  const schemes = scheme === "*" ? "(?:https?|wss?)" : scheme
  // The folder itself belongs to what lies in it, also without its last slash.
  const paths = /^\/[^*]+\/\*$/.test(path) ? `${quote(path.slice(0, -2))}(?:/.*)?` : quote(path).replaceAll("\\*", ".*")
  return `^${schemes}://${hosts}${ports}${paths}$`
}

const compile = (pattern: string): AddressTest => {
  const test = new RegExp(patternSource(pattern), "is")
  return (url) => test.test(url.replace(/#.*$/s, ""))
}

export const matchesPattern = (pattern: string, url: string): boolean => {
  const known = tests.get(pattern)
  if (known) return known(url)
  if (tests.size > MAX_KEPT) tests.clear()
  const test = compile(pattern)
  tests.set(pattern, test)
  return test(url)
}

const WEB_SCHEMES = ["http", "https", "ws", "wss"]

const partsOf = (pattern: string) => {
  if (pattern === "<all_urls>") return { schemes: [...WEB_SCHEMES, "file", "ftp"], host: "*", port: "*", path: "/*" }
  const [, scheme = "", place = "", path = ""] = PATTERN.exec(pattern) ?? []
  const [host = "", port = "*"] = place.toLowerCase().split(/:(?=\d+$|\*$)/)
  return { schemes: scheme === "*" ? WEB_SCHEMES : [scheme], host, port, path }
}

const coversHost = (wide: string, narrow: string): boolean =>
  wide === "*" ||
  wide === narrow ||
  (wide.startsWith("*.") && `.${narrow.replace(/^\*\./, "")}`.endsWith(wide.slice(1)))

/** Whether everything that the narrow pattern matches lies within the wide one. */
export const covers = (wide: string, narrow: string): boolean => {
  const [outer, inner] = [partsOf(wide), partsOf(narrow)]
  return (
    wide === narrow ||
    (inner.path !== "" &&
      inner.schemes.every((scheme) => outer.schemes.includes(scheme)) &&
      coversHost(outer.host, inner.host) &&
      (outer.port === "*" || outer.port === inner.port) &&
      (outer.path === "/*" || outer.path === inner.path))
  )
}

/** The last part of a pattern's host that is a plain name. Nothing when the pattern may match every host. */
const hostEnd = (pattern: string): string | undefined =>
  /^[^:]+:\/\/(?:\*\.)?([^/*:]+)/.exec(pattern)?.[1]?.toLowerCase()

/** Many patterns at once: blockers have thousands, and only those of the address's own hosts are tried. */
export class PatternSet {
  readonly #byHost = new Map<string, Array<string>>()
  readonly #others: Array<string> = []

  constructor(patterns: ReadonlyArray<string>) {
    for (const pattern of patterns) {
      const host = hostEnd(pattern)
      if (host === undefined) this.#others.push(pattern)
      else if (this.#byHost.has(host)) this.#byHost.get(host)?.push(pattern)
      else this.#byHost.set(host, [pattern])
    }
  }

  get isEmpty(): boolean {
    return this.#others.length === 0 && this.#byHost.size === 0
  }

  /** Those that may match some page of the address's host. */
  ofHost(url: string): ReadonlyArray<string> {
    const labels = (URL.parse(url)?.hostname ?? "").split(".")
    const own = labels.flatMap((_, index) => this.#byHost.get(labels.slice(index).join(".")) ?? [])
    return [...this.#others, ...own]
  }

  /** Those that match. */
  matching(url: string): ReadonlyArray<string> {
    return this.ofHost(url).filter((pattern) => matchesPattern(pattern, url))
  }

  has(url: string): boolean {
    return this.matching(url).length > 0
  }
}
