import { patternSource } from "../manifest/match-pattern.ts"
import type { RegisteredScript } from "./registered-script.ts"

/** Every page of a host, and perhaps of those below it. */
const WHOLE_HOST = /^\*:\/\/(\*\.)?([^/*:]+)\/\*$/

/** Thousands of hosts fit into one text, in which they are quickly found. */
const sortPatterns = (patterns: ReadonlyArray<string> = []) => {
  const hosts = patterns.map((pattern) => WHOLE_HOST.exec(pattern))
  return {
    hosts: `|${hosts.flatMap((host) => (host ? `${host[1] ? "*." : ""}${host[2]}` : [])).join("|")}|`,
    sources: patterns.filter((_, index) => hosts[index] === null).map(patternSource),
  }
}

/** Runs in the page, as its text. */
const isMeantHere = (
  matches: ReturnType<typeof sortPatterns>,
  excludes: ReturnType<typeof sortPatterns>,
  inFrames: boolean,
  inBlank: boolean,
): boolean => {
  if (!inFrames && parent !== self) return false
  const isPlain = /^https?:/.test(location.href)
  if (!isPlain && (!inBlank || origin === "null")) return false
  const url = isPlain ? location.href.replace(/#.*$/s, "") : `${origin}/`
  const { hostname } = new URL(url)
  if (hostname.endsWith(".invalid")) return false
  const labels = hostname.split(".")
  const domains = labels.map((_, index) => `|*.${labels.slice(index).join(".")}|`)
  const hits = ({ hosts, sources }: ReturnType<typeof sortPatterns>) =>
    hosts.includes(`|${hostname}|`) ||
    domains.some((domain) => hosts.includes(domain)) ||
    sources.some((source) => new RegExp(source, "is").test(url))
  return hits(matches) && !hits(excludes)
}

/** The script's own condition, as an expression: it is there in pages that it isn't meant for. */
export const conditionOf = ({
  matches,
  excludeMatches,
  allFrames,
  matchOriginAsFallback,
}: RegisteredScript): string => {
  const patterns = [matches, excludeMatches].map((list) => JSON.stringify(sortPatterns(list)))
  return `(${isMeantHere})(${patterns.join(", ")}, ${allFrames === true}, ${matchOriginAsFallback === true})`
}
