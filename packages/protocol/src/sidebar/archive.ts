/*
 * Describes archived tabs and the time after which tabs are archived. The time is stored as a
 * name, and archiveAfterMs turns it into milliseconds.
 */
import { Schema } from "effect"
import { HOUR_MS } from "../durations.ts"
import { ArchivedTabId } from "../identifiers.ts"

export const ArchiveAfter = Schema.Literals(["12Hours", "24Hours", "7Days", "30Days"])
export type ArchiveAfter = typeof ArchiveAfter.Type
export const ARCHIVE_AFTER = ArchiveAfter.literals
export const DEFAULT_ARCHIVE_AFTER: ArchiveAfter = "12Hours"

export const ArchiveReason = Schema.Literals(["Archived", "Cleared"])
export type ArchiveReason = typeof ArchiveReason.Type

export const ArchivedTab = Schema.Struct({
  id: ArchivedTabId,
  url: Schema.String,
  title: Schema.String,
  favicon: Schema.NullOr(Schema.String),
  archivedAt: Schema.Finite,
  reason: ArchiveReason,
})
export type ArchivedTab = typeof ArchivedTab.Type

/**
 * Keeps the chosen time together with the tabs already archived.
 */
export const Archive = Schema.Struct({ after: ArchiveAfter, tabs: Schema.Array(ArchivedTab) })
export type Archive = typeof Archive.Type

/**
 * Everything is in hours, so "7Days" is 168 and "30Days" 720. The record's type demands an entry
 * for each name, so archiveAfterMs can't miss one.
 */
const HOURS: Record<ArchiveAfter, number> = { "12Hours": 12, "24Hours": 24, "7Days": 7 * 24, "30Days": 30 * 24 }

export const archiveAfterMs = (after: ArchiveAfter): number => HOURS[after] * HOUR_MS
