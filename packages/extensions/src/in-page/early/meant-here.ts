/*
 * Decides inside a document whether a script with a given condition may run there. First an
 * address is found to judge the document by, then its host and full text are held against the
 * patterns and globs.
 */
import type { Condition, SortedPatterns } from "../../shared/condition.ts"

const addressOfMaker = (): string => {
  try {
    // A top window is its own parent, so its opener counts instead. Without an opener, or with one
    // of another origin, reading the address throws.
    return ((parent === self ? opener : parent) as Window).location.href
  } catch {
    return `${origin}/`
  }
}

/** The address by which the document is judged; nothing for one that no script is meant for. */
const addressFor = (blank: Condition["blank"]): string | undefined => {
  const { href } = location
  const isPlain = /^https?:/.test(href)
  if (!isPlain && (blank === "None" || origin === "null" || (blank === "About" && !href.startsWith("about:"))))
    return undefined
  const url = (isPlain ? href : blank === "About" ? addressOfMaker() : `${origin}/`).replace(/#.*$/s, "")
  return /^https?:/.test(url) ? url : undefined
}

export const isMeantHere = (condition: Condition): boolean => {
  const { matches, excludes, includeGlobs, excludeGlobs, isWidened, allFrames, blank, open } = condition
  if (!allFrames && parent !== self) return false
  const url = addressFor(blank)
  if (url === undefined) return false
  const { hostname } = new URL(url)
  if (hostname.endsWith(".invalid")) return false
  const labels = hostname.split(".")
  // For `a.b.com` these are `|*.a.b.com|`, `|*.b.com|` and `|*.com|`, so a pattern for subdomains
  // also hits the host itself.
  const domains = labels.map((_, index) => `|*.${labels.slice(index).join(".")}|`)
  const isOne = (sources: ReadonlyArray<string>) => sources.some((source) => new RegExp(source, "is").test(url))
  const hits = ({ hosts, sources }: SortedPatterns) =>
    hosts.includes(`|${hostname}|`) || domains.some((domain) => hosts.includes(domain)) || isOne(sources)
  // Widened, a glob is enough without a match. Otherwise globs narrow the matches, and an empty
  // list narrows nothing.
  const isMatched = isWidened
    ? hits(matches) || isOne(includeGlobs)
    : hits(matches) && (includeGlobs.length === 0 || isOne(includeGlobs))
  return isMatched && !hits(excludes) && !isOne(excludeGlobs) && (open === null || hits(open))
}
