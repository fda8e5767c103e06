/*
 * Checks how whole cents are split by weight: ties favour the earliest, and unusable weights count
 * as zero.
 */
import { expect, test } from "vitest"
import { allocateLargestRemainder } from "./vat.ts"

test.each([
  [10, [1, 1, 1], [4, 3, 3]],
  [-10, [1, 1, 1], [-4, -3, -3]],
  [7, [0, 0], [7, 0]],
  [5, [Number.NaN, -1, 2], [0, 0, 5]],
  [5, [], []],
])("%d cents by %j", (amount, weights, shares) => {
  expect(allocateLargestRemainder(amount, weights)).toEqual(shares)
})
