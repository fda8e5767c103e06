/*
 * Tests how split sizes become pixel spans, and how unusable sizes turn even.
 */
import { expect, test } from "vitest"
import { normalSizes, paneSpans, withoutPane } from "./split-sizes.ts"

// At width 1001 one gap of 8 leaves 993. The first pane ends at 496.5, rounded to 497, and the
// last takes the remaining 496.
test.each([
  {
    width: 1000,
    sizes: [1 / 3, 1 / 3, 1 / 3],
    spans: [
      [0, 328],
      [336, 328],
      [672, 328],
    ],
  },
  {
    width: 1001,
    sizes: [0.5, 0.5],
    spans: [
      [0, 497],
      [505, 496],
    ],
  },
  {
    width: 1000,
    sizes: [0.2, 0.3],
    spans: [
      [0, 198],
      [206, 794],
    ],
  },
  {
    width: 10,
    sizes: [0.5, 0.5, 0.5],
    spans: [
      [0, 0],
      [8, 0],
      [16, 0],
    ],
  },
])("panes of $sizes fill a width of $width", ({ width, sizes, spans }) => {
  expect(paneSpans(0, width, sizes, 8)).toEqual(spans.map(([x, width]) => ({ x, width })))
})

test("sizes that can't be shown become even", () => {
  expect(normalSizes([1, 3], 2)).toEqual([0.25, 0.75])
  // The last pair overflows to an infinite total, so each share would be 0.
  for (const sizes of [[0.2, 0], [1], [-1, -1], [Number.NaN, 1], [Number.POSITIVE_INFINITY, 1], [1e308, 1e308]]) {
    expect(normalSizes(sizes, 2)).toEqual([0.5, 0.5])
  }
})

test("a closed pane leaves its room to the others", () => {
  expect(withoutPane([0.25, 0.25, 0.5], 2)).toEqual([0.5, 0.5])
  // Index 7 removes nothing, so three sizes meet a count of two and become even.
  expect(withoutPane([0.2, 0.2, 0.6], 7)).toEqual([0.5, 0.5])
  expect(withoutPane([], 0)).toEqual([])
})
