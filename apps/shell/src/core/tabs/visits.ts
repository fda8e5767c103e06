import type { PageHistory } from "@ferrune/engine"
import { describeVisit, type History, keptAddress, recordVisit } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import type { ProfileRecord, TabRecord } from "../state/records.ts"
import { historyOf } from "./browser-model.ts"

const samePlace = (before: PageHistory | null, after: PageHistory | null) =>
  before !== null && after !== null && before.index === after.index && before.entries.length === after.entries.length

export const makeVisits = (browser: Cores) => {
  const changeHistory = (owner: ProfileRecord, history: History) => {
    if (history === owner.history || owner.private) return
    owner.history = history
    browser.persistence.historyChanged(owner)
  }

  const remember = (tab: TabRecord, address: string, title: string, inPage: boolean) => {
    const url = keptAddress(address)
    const { visited, committed, profile } = tab
    tab.visited = url
    tab.url = url
    tab.committed = historyOf(tab)
    browser.persistence.changed(profile)
    const replaced = inPage && samePlace(committed, tab.committed) ? (visited ?? undefined) : undefined
    changeHistory(profile, recordVisit(profile.history, { url, title }, browser.now(), replaced))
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
