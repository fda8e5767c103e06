/*
 * Pins wordings at the edges of the units: 59,999 ms is still now, 29 days floor to 4 weeks, a
 * future time counts as now.
 */
import { expect, test } from "vitest"
import { relativeTime } from "./relative-time.ts"

const day = 24 * 60 * 60_000

test.each([
  [-day, "Just now"],
  [59_999, "Just now"],
  [60_000, "1 minute ago"],
  [2 * 60 * 60_000, "2 hours ago"],
  [day, "1 day ago"],
  [29 * day, "4 weeks ago"],
  [30 * day, "1 month ago"],
  [365 * day, "1 year ago"],
])("%i ms ago is told as %o", (passed, text) => {
  expect(relativeTime(1e12, 1e12 + passed)).toBe(text)
})
