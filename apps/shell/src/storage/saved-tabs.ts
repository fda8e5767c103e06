import { MAX_CLOSED_TABS } from "@ferrune/browser-state"
import { HistoryEntry, SavedClosedTab, SavedTabsEntry } from "@ferrune/protocol"
import { listFile } from "./saved-file.ts"

export const savedTabs = listFile("sidebar.json", SavedTabsEntry)

const closedTabs = listFile("closed-tabs.json", SavedClosedTab)
export const savedClosedTabs: typeof closedTabs = {
  ...closedTabs,
  read: (text) => closedTabs.read(text).slice(-MAX_CLOSED_TABS),
}

export const savedHistory = listFile("history.json", HistoryEntry)
