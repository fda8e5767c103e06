/*
 * Checks where a clearing range begins and that a visit at exactly that time is removed.
 */
import { expect, test } from "vitest"
import { clearedSince, forgetHistorySince } from "./browsing-data.ts"

test("clearing today begins at the local midnight", () => {
  // Months count from 0, so this is 14 March; both dates are built from local parts, so the test
  // holds in any time zone.
  const now = new Date(2026, 2, 14, 15, 9, 26).getTime()
  expect(clearedSince("Today", now)).toBe(new Date(2026, 2, 14).getTime())
})

test("a visit at the very start of the range is forgotten", () => {
  const visit = (lastVisit: number) => ({
    url: `https://example.org/${lastVisit}`,
    title: "",
    favicon: null,
    lastVisit,
  })
  const history = [visit(1001), visit(1000), visit(999)]
  expect(forgetHistorySince(history, 1000)).toEqual([visit(999)])
  expect(forgetHistorySince(history, clearedSince("AllTime", 2000))).toEqual([])
})
