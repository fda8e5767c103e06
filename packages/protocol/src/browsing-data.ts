/*
 * Describes a request to clear browsing data: one time range and four independent yes-or-no
 * choices, all of them required.
 */
import { Schema } from "effect"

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
