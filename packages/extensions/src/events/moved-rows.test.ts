/*
 * Gives `movedRows` two orders as strings, a letter for each row, and checks which rows moved,
 * from where and to where.
 */
import { expect, test } from "vitest"
import { movedRows } from "./moved-rows.ts"

test.each([
  ["abcde", "abcde", ""],
  ["abcde", "ebcda", "a0-4 e4-0"],
  ["abcde", "bcdea", "a0-4"],
  ["abcde", "eabcd", "e4-0"],
  ["abcde", "xbde", ""],
  ["abcd", "xcabd", "c2-1"],
])("from %s to %s these rows moved: %s", (before, after, moves) => {
  const moved = movedRows([...before], [...after]).map(({ id, from, to }) => `${id}${from}-${to}`)
  expect(moved.toSorted().join(" ")).toBe(moves)
})
