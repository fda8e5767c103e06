/*
 * Decides whether a script belongs in the current document. Frames are ruled out first, then an
 * address is chosen, which for a blank document may be that of its maker, and last the patterns
 * and globs are held against it.
 */
import { matchesPattern } from "@ferrune/platform/shared/address-pattern.ts"
import { matchesOne } from "@ferrune/platform/shared/glob.ts"
import { withoutFragment } from "@ferrune/platform/shared/without-fragment.ts"
import type { Condition, SortedPatterns } from "../../../shared/condition.ts"
import { isSite } from "../../../shared/match-pattern.ts"

/**
 * Reading the address throws for a maker of another origin or a missing opener; the document's own
 * origin serves then.
 */
const addressOfMaker = (): string => {
  try {
    return ((parent === self ? opener : parent) as Window).location.href
  } catch {
    return `${origin}/`
  }
}

/** The address by which the document is judged; nothing for one that no script is meant for. */
const addressFor = (blank: Condition["blank"]): string | undefined => {
  const { href } = location
  const isPlain = /^https?:/.test(href)
  // With "About" a `blob:` document is still left out, and an opaque origin has no address to
  // judge by.
  if (!isPlain && (blank === "None" || origin === "null" || (blank === "About" && !href.startsWith("about:"))))
    return undefined
  const url = withoutFragment(isPlain ? href : blank === "About" ? addressOfMaker() : `${origin}/`)
  return /^https?:/.test(url) ? url : undefined
}

export const isMeantHere = (condition: Condition): boolean => {
  const { matches, excludes, includeGlobs, excludeGlobs, isWidened, allFrames, blank, open } = condition
  if (!allFrames && parent !== self) return false
  const url = addressFor(blank)
  if (url === undefined || !isSite(url)) return false
  const { hostname } = new URL(url)
  const labels = hostname.split(".")
  // "a.b.com" gives `*.a.b.com`, `*.b.com` and `*.com`, so a wildcard covers the bare host too.
  const domains = labels.map((_, index) => `|*.${labels.slice(index).join(".")}|`)
  const hits = ({ hosts, others }: SortedPatterns) =>
    hosts.includes(`|${hostname}|`) ||
    domains.some((domain) => hosts.includes(domain)) ||
    others.some((pattern) => matchesPattern(pattern, url))
  // Widened, either a pattern or a glob is enough; otherwise both must fit, and an empty glob list
  // sets no limit.
  const isMatched = isWidened
    ? hits(matches) || matchesOne(includeGlobs, url)
    : hits(matches) && (includeGlobs.length === 0 || matchesOne(includeGlobs, url))
  return isMatched && !hits(excludes) && !matchesOne(excludeGlobs, url) && (open === null || hits(open))
}
