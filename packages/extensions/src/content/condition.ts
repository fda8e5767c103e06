import { globSource } from "@ferrune/platform"
import { patternSource } from "../manifest/match-pattern.ts"
import type { Scope } from "./page-script.ts"

/** Every page of a host, and perhaps of those below it. */
const WHOLE_HOST = /^\*:\/\/(\*\.)?([^/*:]+)\/\*$/

interface Sorted {
  readonly hosts: string
  readonly sources: ReadonlyArray<string>
}

/** Thousands of hosts fit into one text, in which they are quickly found. */
const sortPatterns = (patterns: ReadonlyArray<string>): Sorted => {
  const hosts = patterns.map((pattern) => WHOLE_HOST.exec(pattern))
  return {
    hosts: `|${hosts.flatMap((host) => (host ? `${host[1] ? "*." : ""}${host[2]}` : [])).join("|")}|`,
    sources: patterns.filter((_, index) => hosts[index] === null).map(patternSource),
  }
}

interface Condition {
  readonly matches: Sorted
  readonly excludes: Sorted
  readonly includeGlobs: ReadonlyArray<string>
  readonly excludeGlobs: ReadonlyArray<string>
  readonly isWidened: boolean
  readonly allFrames: boolean
  readonly blank: Scope["blank"]
  /** The sites that are open to the extension, where that counts. */
  readonly open: Sorted | null
}

/** Runs in the page, as its text. */
const isMeantHere = (condition: Condition): boolean => {
  const { matches, excludes, includeGlobs, excludeGlobs, isWidened, allFrames, blank, open } = condition
  if (!allFrames && parent !== self) return false
  const { href } = location
  const addressOfMaker = (): string => {
    try {
      return ((parent === self ? opener : parent) as Window).location.href
    } catch {
      return `${origin}/`
    }
  }
  const isPlain = /^https?:/.test(href)
  if (!isPlain && (blank === "None" || origin === "null" || (blank === "About" && !href.startsWith("about:"))))
    return false
  const url = (isPlain ? href : blank === "About" ? addressOfMaker() : `${origin}/`).replace(/#.*$/s, "")
  if (!/^https?:/.test(url)) return false
  const { hostname } = new URL(url)
  if (hostname.endsWith(".invalid")) return false
  const labels = hostname.split(".")
  const domains = labels.map((_, index) => `|*.${labels.slice(index).join(".")}|`)
  const isOne = (sources: ReadonlyArray<string>) => sources.some((source) => new RegExp(source, "is").test(url))
  const hits = ({ hosts, sources }: Sorted) =>
    hosts.includes(`|${hostname}|`) || domains.some((domain) => hosts.includes(domain)) || isOne(sources)
  const isMatched = isWidened
    ? hits(matches) || isOne(includeGlobs)
    : hits(matches) && (includeGlobs.length === 0 || isOne(includeGlobs))
  return isMatched && !hits(excludes) && !isOne(excludeGlobs) && (open === null || hits(open))
}

/** The script's own condition, as an expression: it is there in pages that it isn't meant for. */
export const conditionOf = (scope: Scope, hosts: ReadonlyArray<string>): string => {
  const condition: Condition = {
    matches: sortPatterns(scope.matches),
    excludes: sortPatterns(scope.excludeMatches),
    includeGlobs: scope.includeGlobs.map(globSource),
    excludeGlobs: scope.excludeGlobs.map(globSource),
    isWidened: scope.isWidenedByGlobs,
    allFrames: scope.allFrames,
    blank: scope.blank,
    open: scope.needsHost && !hosts.includes("<all_urls>") ? sortPatterns(hosts) : null,
  }
  return `(${isMeantHere})(${JSON.stringify(condition)})`
}
