/*
 * Lets extensions read and change the visits of a profile and reopen its closed tabs. The owner is
 * asked for anew at each step, so the lists are the current ones.
 */
import type { ClosedTabsForExtensions, HistoryForExtensions } from "@ferrune/engine"
import { keptAddress, recordVisit } from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import type { ProfileRecord } from "../../state/records.ts"

export const historyFor = (browser: Cores, owner: () => ProfileRecord): HistoryForExtensions => ({
  list: () => owner().history,
  visit: (url, title) =>
    browser.tabs.changeHistory(owner(), recordVisit(owner().history, { url: keptAddress(url), title }, browser.now())),
  forget: (isGone) => {
    const kept = owner().history.filter((entry) => !isGone(entry))
    if (kept.length < owner().history.length) browser.tabs.changeHistory(owner(), kept)
    browser.window.publish()
  },
})

export const closedTabsFor = (browser: Cores, owner: () => ProfileRecord): ClosedTabsForExtensions => ({
  list: () => owner().closed,
  reopen: (wanted) => {
    // Compares by identity, so wanted must be an entry taken from the current list.
    const closed = owner().closed.find((tab) => tab === wanted)
    if (closed === undefined) throw new Error("The tab is open again")
    const others = owner().closed.filter((tab) => tab !== closed)
    // The reopening isn't told which tab is meant, so the wanted one is moved to the end first: A,
    // B, C becomes B, C, A for A.
    owner().dispatch({ _tag: "Restore", state: { closed: [...others, closed] } })
    return browser.tabs.reopenClosed(owner())
  },
})
