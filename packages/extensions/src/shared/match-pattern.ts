import { isStore, matchesPattern, partsOf } from "@ferrune/platform/shared/address-pattern.ts"

export { matchesGlob } from "@ferrune/platform/shared/glob.ts"
export { matchesPattern }

const WRITTEN =
  /^(\*|https?|wss?|ftp|file):\/\/(\*(?=[:/])|(?:\*\.)?[^/*:@?#\\\s]*|\[[^\]/*@?#\\\s]*\])(?::(\d+|\*))?(\/.*)$/s
const LONGEST_HOST = 253
const LAST_PORT = 65_535

/** The host as addresses have it: Chromium also takes one that is encoded, or in letters that only look like others. */
const plainHost = (host: string): string | undefined => {
  if (host === "*") return host
  const below = host.startsWith("*.") ? "*." : ""
  const name = URL.parse(`http://${host.slice(below.length)}`)?.hostname
  return name && name.length <= LONGEST_HOST ? below + name : undefined
}

/** The pattern in the one form that everybody reads alike; nothing when Chromium wouldn't take it. */
export const plainPattern = (pattern: string): string | undefined => {
  if (pattern === "<all_urls>") return pattern
  const [, scheme, place = "", port = "*", path] = WRITTEN.exec(pattern) ?? []
  if (scheme === "file") return `file://${path}`
  const host = plainHost(place)
  if (scheme === undefined || host === undefined) return undefined
  if (port === "*") return `${scheme}://${host}${path}`
  return scheme === "*" || Number(port) > LAST_PORT ? undefined : `${scheme}://${host}:${port}${path}`
}

export const isPattern = (pattern: unknown): boolean => typeof pattern === "string" && partsOf(pattern) !== undefined

/** What an extension may reach, it may reach whole: a path in such a pattern counts for nothing. */
export const withoutPath = (pattern: string): string => pattern.replace(/^([^:]+:\/\/[^/]*\/).*$/s, "$1*")

/** What an extension may be let into: no files, nothing that the browser or an extension shows under a reserved host, and no store. */
export const isSite = (url: string): boolean =>
  /^(?:https?|wss?):\/\/(?![^/?#]*\.invalid(?::\d+)?(?:[/?#]|$))/i.test(url) && !isStore(url)

const coversHost = (wide: string, narrow: string): boolean =>
  wide === "*" ||
  wide === narrow ||
  (wide.startsWith("*.") && `.${narrow.replace(/^\*\./, "")}`.endsWith(wide.slice(1)))

/** Whether everything that the narrow pattern matches lies within the wide one. */
export const covers = (wide: string, narrow: string): boolean => {
  const [outer, inner] = [partsOf(wide), partsOf(narrow)]
  if (outer === undefined || inner === undefined) return wide === narrow
  return (
    wide === narrow ||
    (inner.schemes.every((scheme) => outer.schemes.includes(scheme)) &&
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
