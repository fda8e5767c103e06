import type { ClosedTabsForExtensions, HistoryForExtensions } from "@ferrune/engine"
import { recordVisit } from "@ferrune/protocol"
import type { BrowserContext } from "../../context.ts"
import type { ProfileRecord } from "../../state/records.ts"

export const historyFor = (browser: BrowserContext, owner: () => ProfileRecord): HistoryForExtensions => ({
  list: () => owner().history,
  visit: (url, title) => browser.changeHistory(owner(), recordVisit(owner().history, { url, title }, browser.now())),
  forget: (isGone) => {
    const kept = owner().history.filter((entry) => !isGone(entry))
    if (kept.length < owner().history.length) browser.changeHistory(owner(), kept)
    browser.publish()
  },
})

export const closedTabsFor = (browser: BrowserContext, owner: () => ProfileRecord): ClosedTabsForExtensions => ({
  list: () => owner().closed,
  reopen: (wanted) => {
    const closed = owner().closed.find((tab) => tab === wanted)
    if (closed === undefined) throw new Error("The tab is open again")
    const others = owner().closed.filter((tab) => tab !== closed)
    owner().dispatch({ _tag: "Restore", state: { closed: [...others, closed] } })
    return browser.reopenClosedTab(owner())
  },
})
