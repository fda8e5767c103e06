import { expect, test } from "vitest"
import { matchesGlob } from "./glob.ts"

test.each([
  ["", "", true],
  ["*", "", true],
  ["?", "", false],
  ["a?c", "abc", true],
  ["a*b*c", "a-b-b-c", true],
  ["a*b*c", "a-b-c-", false],
  ["*ab", "aab", true],
  ["*.a", "*xa", false],
])("%s describes %s: %s", (glob, text, expected) => {
  expect(matchesGlob(glob, text)).toBe(expected)
})

test("a few stars hold nobody up", { timeout: 1000 }, () => {
  expect(matchesGlob("*a*a*a*a*a*a*b", "a".repeat(100_000))).toBe(false)
})
