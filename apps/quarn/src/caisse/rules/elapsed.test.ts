/*
 * Checks the long and short labels of `elapsedLabel` against a fixed clock.
 */
import { expect, test } from "vitest"
import { elapsedLabel } from "./elapsed.ts"

const MINUTE = 60_000
const HOUR = 60 * MINUTE

test.each([
  [59_000, "à l'instant", "< 1 min"],
  [12 * MINUTE, "12 min", "12 min"],
  [61 * MINUTE, "1 h01", "1h01"],
  [48 * HOUR, "2 j", "2 j"],
  [50 * HOUR, "2 j 2 h", "2 j"],
  [-1, "", ""],
])("%d ms ago", (ago, long, short) => {
  const now = Date.parse("2026-12-24T12:00:00Z")
  // An age of -1 puts the moment 1 ms ahead, which floors to -1 second and yields an empty label.
  const moment = new Date(now - ago).toISOString()
  expect([elapsedLabel(moment, false, now), elapsedLabel(moment, true, now)]).toEqual([long, short])
})
