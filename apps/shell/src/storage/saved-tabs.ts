import { MAX_CLOSED_TABS } from "@ferrune/browser-state"
import { HistoryEntry, SavedClosedTab, SavedTabsEntry } from "@ferrune/protocol"
import { Schema } from "effect"
import { listOf } from "./readability.ts"
import type { SavedFile } from "./saved-file.ts"

const listFile = <Entry>(name: string, schema: Schema.Codec<Entry, unknown>): SavedFile<ReadonlyArray<Entry>> => ({
  name,
  ...listOf(Schema.decodeUnknownOption(schema)),
  write: (entries) => JSON.stringify(entries),
})

export const savedTabs = listFile("sidebar.json", SavedTabsEntry)

const closedTabs = listFile("closed-tabs.json", SavedClosedTab)
export const savedClosedTabs: typeof closedTabs = {
  ...closedTabs,
  read: (text) => closedTabs.read(text).slice(-MAX_CLOSED_TABS),
}

export const savedHistory = listFile("history.json", HistoryEntry)
