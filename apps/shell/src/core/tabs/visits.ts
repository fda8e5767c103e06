import type { PageHistory } from "@ferrune/engine"
import { describeVisit, type History, keptAddress, recordVisit } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import type { ProfileRecord, TabRecord } from "../state/records.ts"
import { historyOf } from "./browser-model.ts"

const PASSED_BY_MS = 1000

const samePlace = (before: PageHistory | null, after: PageHistory | null) =>
  before !== null && after !== null && before.index === after.index && before.entries.length === after.entries.length

export const makeVisits = (browser: Cores) => {
  const changeHistory = (owner: ProfileRecord, history: History, cosmetic = false) => {
    if (history === owner.history || owner.private) return
    owner.history = history
    browser.persistence.historyChanged(owner, cosmetic)
  }

  /** New addresses that pages gave themselves, until the next one. */
  const passing = new WeakMap<TabRecord, { readonly url: string; readonly at: number }>()

  /** The address that nobody had the time to look at: a page that makes up one after the other would push out all else. */
  const passedBy = (tab: TabRecord, visited: string | null): string | undefined => {
    const last = passing.get(tab)
    return last?.url === visited && browser.now() - last.at < PASSED_BY_MS ? last.url : undefined
  }

  const remember = (tab: TabRecord, address: string, title: string, inPage: boolean) => {
    const url = keptAddress(address)
    const { visited, committed, profile } = tab
    tab.visited = url
    tab.url = url
    tab.committed = historyOf(tab)
    browser.persistence.changed(profile)
    const rewrites = inPage && visited !== null && samePlace(committed, tab.committed)
    // Pages that keep their scroll position in the address bar rewrite the same address again and again.
    if (rewrites && visited === url) return
    const replaced = rewrites ? visited : inPage ? passedBy(tab, visited) : undefined
    const isNew = inPage && !profile.history.some((entry) => entry.url === url)
    changeHistory(profile, recordVisit(profile.history, { url, title }, browser.now(), replaced))
    if (isNew) passing.set(tab, { url, at: browser.now() })
    else passing.delete(tab)
  }

  const describePage = (
    owner: ProfileRecord,
    { url, title, favicon }: { url: string; title: string; favicon: string | null },
  ) => {
    const kept = favicon?.startsWith("data:") ? null : favicon
    // A page with a clock in its title would have the whole history written every other second.
    changeHistory(owner, describeVisit(owner.history, { url: keptAddress(url), title, favicon: kept }), true)
  }

  return { remember, changeHistory, describePage }
}
