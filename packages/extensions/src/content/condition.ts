import type { Condition, SortedPatterns } from "../shared/condition.ts"
import type { Scope } from "./page-script.ts"

/** Every page of a host, and perhaps of those below it. */
const WHOLE_HOST = /^\*:\/\/(\*\.)?([^/*:]+)\/\*$/

const sortPatterns = (patterns: ReadonlyArray<string>): SortedPatterns => {
  const hosts = patterns.map((pattern) => WHOLE_HOST.exec(pattern))
  return {
    hosts: `|${hosts.flatMap((host) => (host ? `${host[1] ? "*." : ""}${host[2]}` : [])).join("|")}|`,
    others: patterns.filter((_, index) => hosts[index] === null),
  }
}

/** The script decides by it in each document: it is there in pages that it isn't meant for. */
export const conditionOf = (scope: Scope, hosts: ReadonlyArray<string>): Condition => ({
  matches: sortPatterns(scope.matches),
  excludes: sortPatterns(scope.excludeMatches),
  includeGlobs: scope.includeGlobs,
  excludeGlobs: scope.excludeGlobs,
  isWidened: scope.isWidenedByGlobs,
  allFrames: scope.allFrames,
  blank: scope.blank,
  open: scope.needsHost && !hosts.includes("<all_urls>") ? sortPatterns(hosts) : null,
})
