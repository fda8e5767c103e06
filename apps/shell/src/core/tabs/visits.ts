/*
 * Writes what tabs load into the history of their profile. A visit first updates the tab's own
 * record and then, unless the tab floods the history, becomes an entry; a page's title and icon
 * are added to the history separately. Both paths end in one function that leaves private profiles
 * alone and tells persistence of real changes.
 */
import type { PageHistory } from "@ferrune/engine"
import { describeVisit, type History, keptAddress, recordVisit } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import type { ProfileRecord, TabRecord } from "../state/records.ts"
import { historyOf } from "./browser-model.ts"

const samePlace = (before: PageHistory | null, after: PageHistory | null) =>
  before !== null && after !== null && before.index === after.index && before.entries.length === after.entries.length

/** As the command bar completes it. */
const hostOf = (url: string): string => URL.parse(url)?.host.replace(/^www\./, "") ?? ""

/** Nobody reads on so fast for long. A page that moves itself on and on would push all others out of the history. */
const NEW_AT_ONCE = 100
const ONE_MORE_AFTER_MS = 2_000

export const makeVisits = (browser: Cores) => {
  const filledAt = new WeakMap<TabRecord, number>()

  // Each counted visit moves the tab's mark 2 s further ahead of now, and one that would put it
  // over 200 s ahead is refused. So 100 visits at one moment pass, the 101st doesn't, and then one
  // more fits every 2 s. A refused visit leaves the mark where it was.
  const isFlood = (tab: TabRecord): boolean => {
    const now = performance.now()
    const filled = Math.max(filledAt.get(tab) ?? 0, now) + ONE_MORE_AFTER_MS
    if (filled > now + NEW_AT_ONCE * ONE_MORE_AFTER_MS) return true
    filledAt.set(tab, filled)
    return false
  }

  const changeHistory = (owner: ProfileRecord, history: History) => {
    // The same object means that nothing changed, so nothing is written.
    if (history === owner.history || owner.private) return
    owner.history = history
    browser.persistence.historyChanged(owner)
  }

  const remember = (tab: TabRecord, address: string, title: string, inPage: boolean) => {
    const url = keptAddress(address)
    const { visited, committed, profile, reached = new Set() } = tab
    const site = hostOf(url)
    // Read before `reached.add`, which changes this same set; afterwards the site would count as
    // reached already.
    const [isOwn, isAgain] = [reached.size > 0, reached.has(site)]
    tab.reached = reached.add(site)
    tab.visited = url
    tab.url = url
    tab.committed = historyOf(tab)
    browser.persistence.changed(profile)
    // An in-page change that keeps index and length has replaced the current entry, so the earlier
    // address is handed on. `committed` must therefore be the value from before this visit.
    const replaced = inPage && samePlace(committed, tab.committed) ? (visited ?? undefined) : undefined
    const isNew = !profile.history.some((entry) => entry.url === url || entry.url === replaced)
    if (isOwn && isNew && isFlood(tab)) return
    changeHistory(profile, recordVisit(profile.history, { url, title, isAgain }, browser.now(), replaced))
  }

  const describePage = (
    owner: ProfileRecord,
    { url, title, favicon }: { url: string; title: string; favicon: string | null },
  ) => {
    const kept = favicon?.startsWith("data:") ? null : favicon
    changeHistory(owner, describeVisit(owner.history, { url: keptAddress(url), title, favicon: kept }))
  }

  return { remember, changeHistory, describePage }
}
