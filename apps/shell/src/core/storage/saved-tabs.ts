/*
 * Defines the saved lists of the sidebar, the closed tabs and the history, the last two trimmed or
 * cleaned as they are read.
 */
import { MAX_CLOSED_TABS } from "@ferrune/browser-state"
import { HistoryEntry, isRemembered, SavedClosedTab, SavedTabsEntry, withoutCredentials } from "@ferrune/protocol"
import { listFile } from "./saved-file.ts"

export const savedTabs = listFile("sidebar.json", SavedTabsEntry)

const closedTabs = listFile("closed-tabs.json", SavedClosedTab)
export const savedClosedTabs: typeof closedTabs = {
  ...closedTabs,
  // Cuts from the front, so the entries at the end of the file stay.
  read: (text) => closedTabs.read(text).slice(-MAX_CLOSED_TABS),
}

const history = listFile("history.json", HistoryEntry)
export const savedHistory: typeof history = {
  ...history,
  // An entry whose URL is not remembered maps to an empty list and so drops out.
  read: (text) =>
    history
      .read(text)
      .flatMap((entry) => (isRemembered(entry.url) ? { ...entry, url: withoutCredentials(entry.url) } : [])),
}
