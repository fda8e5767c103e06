/*
 * Describes a request to clear browsing data and works out its effect on the history. clearedSince
 * turns a range into a start time, which forgetHistorySince then takes as its limit.
 */
import { Schema } from "effect"
import { HOUR_MS, WEEK_MS } from "../durations.ts"
import type { History } from "../pages/history.ts"

export const ClearRange = Schema.Literals(["LastHour", "Today", "LastWeek", "AllTime"])
export type ClearRange = typeof ClearRange.Type

export const BrowsingData = Schema.Struct({
  range: ClearRange,
  history: Schema.Boolean,
  cookies: Schema.Boolean,
  cache: Schema.Boolean,
  downloads: Schema.Boolean,
})
export type BrowsingData = typeof BrowsingData.Type

/** How the last clearing goes, or went. */
export const ClearingState = Schema.Literals(["Clearing", "Cleared", "Failed"])
export type ClearingState = typeof ClearingState.Type

/** The time of the earliest visit that clearing removes. */
export const clearedSince = (range: ClearRange, now: number): number => {
  switch (range) {
    case "LastHour":
      return now - HOUR_MS
    case "Today":
      // setHours returns the new timestamp, here the local midnight before `now`.
      return new Date(now).setHours(0, 0, 0, 0)
    case "LastWeek":
      return now - WEEK_MS
    case "AllTime":
      // No visit lies before it, so nothing is kept.
      return Number.NEGATIVE_INFINITY
  }
}

/**
 * The comparison is strict, so a visit at `since` itself goes too; the order of the rest stays.
 */
export const forgetHistorySince = (history: History, since: number): History =>
  history.filter((entry) => entry.lastVisit < since)
