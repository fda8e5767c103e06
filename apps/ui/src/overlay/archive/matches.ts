import type { ArchivedTab } from "@ferrune/protocol"
import { rankByScore, scoreEntry } from "../search/index.ts"

/** The archived tabs that match, the best first; all of them, newest first, for a blank query. */
export const searchArchive = (tabs: ReadonlyArray<ArchivedTab>, query: string): ReadonlyArray<ArchivedTab> => {
  const wanted = query.trim()
  return wanted === "" ? tabs : rankByScore(tabs, (tab) => scoreEntry(wanted, tab)).map(({ item }) => item)
}
