/*
 * Defines the stored form of tabs, folders and closed tabs as schemas, and cuts a tab's history
 * before it is stored. The tree is saved as one flat list in which `folder` names the parent, so a
 * reader relies on folders coming before their contents. Tabs and folders share that list and are
 * told apart by the `kind` key.
 */
import { Schema } from "effect"
import { FolderId, GroupId, SplitId } from "../identifiers.ts"
import { keptAddress } from "../pages/address.ts"
import { GroupColor, TabZone } from "./sidebar.ts"

/**
 * Counts the entries on each side of the current one, so up to 101 are kept in all.
 */
export const MAX_SAVED_HISTORY = 50

/**
 * `index` points into `entries`; the schema checks only that it is an integer, so range is checked
 * in `trimHistory`.
 */
export const SavedHistory = Schema.Struct({
  entries: Schema.Array(Schema.Struct({ url: Schema.String, title: Schema.String })),
  index: Schema.Int,
})
export type SavedHistory = typeof SavedHistory.Type

export const SavedGroup = Schema.Struct({
  id: GroupId,
  name: Schema.String,
  color: GroupColor,
  collapsed: Schema.Boolean,
})
export type SavedGroup = typeof SavedGroup.Type

/**
 * Apart from `url` and `zone` the keys may be absent. Such a key is left out, not set to
 * undefined.
 */
export const SavedTab = Schema.Struct({
  /** Whatever has one is no tab. */
  kind: Schema.optionalKey(Schema.Never),
  syncId: Schema.optionalKey(Schema.String),
  url: Schema.String,
  zone: TabZone,
  title: Schema.optionalKey(Schema.String),
  favicon: Schema.optionalKey(Schema.NullOr(Schema.String)),
  name: Schema.optionalKey(Schema.String),
  folder: Schema.optionalKey(FolderId),
  split: Schema.optionalKey(Schema.Struct({ id: SplitId, size: Schema.Finite })),
  group: Schema.optionalKey(SavedGroup),
  history: Schema.optionalKey(SavedHistory),
  lastShown: Schema.optionalKey(Schema.Finite),
  active: Schema.optionalKey(Schema.Boolean),
})
export type SavedTab = typeof SavedTab.Type

export const SavedFolder = Schema.Struct({
  kind: Schema.Literal("Folder"),
  id: FolderId,
  name: Schema.String,
  collapsed: Schema.Boolean,
  folder: Schema.optionalKey(FolderId),
})
export type SavedFolder = typeof SavedFolder.Type

/**
 * An entry with a `kind` key can match only the folder schema, since the tab schema refuses that
 * key.
 */
export const SavedTabsEntry = Schema.Union([SavedFolder, SavedTab])
export type SavedTabsEntry = typeof SavedTabsEntry.Type

/** The Favorite tabs, then the pinned tree with each folder before its contents, then the Today tabs. */
export const SavedTabs = Schema.Array(SavedTabsEntry)
export type SavedTabs = typeof SavedTabs.Type

/**
 * Tests for the key itself, so a tab object must not carry `kind`, not even as undefined.
 */
export const isSavedTab = (entry: SavedTabsEntry): entry is SavedTab => !("kind" in entry)

export const SavedClosedTab = Schema.Struct({
  url: Schema.String,
  zone: TabZone,
  index: Schema.Int,
  title: Schema.optionalKey(Schema.String),
  favicon: Schema.optionalKey(Schema.NullOr(Schema.String)),
  history: Schema.optionalKey(SavedHistory),
})
export type SavedClosedTab = typeof SavedClosedTab.Type

/** Keeps the entries near the current one, without the page states; nothing when no entry is current. */
export const trimHistory = ({ entries, index }: SavedHistory): SavedHistory | undefined => {
  if (entries[index] === undefined) return undefined
  // For index 120 of 200 entries, start is 70 and the slice ends before 171. The current entry
  // then stands at 120 - 70 = 50.
  const start = Math.max(0, index - MAX_SAVED_HISTORY)
  const kept = entries.slice(start, index + MAX_SAVED_HISTORY + 1)
  // Rebuilding each entry from two fields drops anything else it carries at run time, such as a
  // page state.
  return { entries: kept.map(({ url, title }) => ({ url: keptAddress(url), title })), index: index - start }
}
