/*
 * Records visits in a profile's history and fills in their titles and icons, with `changeHistory`
 * as the one way to store the result. Private profiles stop there, so their visits are never kept.
 */
import type { PageHistory } from "@ferrune/engine"
import { describeVisit, recordVisit } from "@ferrune/protocol"
import { historyOf } from "./browser-model.ts"
import type { BrowserContext } from "./context.ts"
import type { TabOperations } from "./operations.ts"

type Visits = Pick<TabOperations, "remember" | "changeHistory" | "describePage">

const samePlace = (before: PageHistory | null, after: PageHistory | null) =>
  before !== null && after !== null && before.index === after.index && before.entries.length === after.entries.length

export const makeVisits = (browser: BrowserContext): Visits => {
  const changeHistory: Visits["changeHistory"] = (owner, history) => {
    if (history === owner.history || owner.private) return
    owner.history = history
    browser.persistence.historyChanged(owner)
  }

  const remember: Visits["remember"] = (tab, url, title, inPage) => {
    // Taken before the lines below overwrite them, for the comparison with the new state.
    const { visited, committed, profile } = tab
    tab.visited = url
    tab.url = url
    tab.committed = historyOf(tab)
    browser.persistence.changed(profile)
    // An in-page navigation that leaves index 2 of 3 entries where it was has rewritten the
    // address; one that moves to index 3 of 4 is a new visit.
    const rewrites = inPage && visited !== null && samePlace(committed, tab.committed)
    // Pages that keep their scroll position in the address bar rewrite the same address again and again.
    if (rewrites && visited === url) return
    const replaced = rewrites ? visited : undefined
    changeHistory(profile, recordVisit(profile.history, { url, title }, browser.now(), replaced))
  }

  const describePage: Visits["describePage"] = (owner, { url, title, favicon }) => {
    // Icons given as data URLs hold the whole image, which would swell the history.
    const kept = favicon?.startsWith("data:") ? null : favicon
    changeHistory(owner, describeVisit(owner.history, { url, title, favicon: kept }))
  }

  return { remember, changeHistory, describePage }
}
