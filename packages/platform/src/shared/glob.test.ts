/*
 * Checks wildcard matching against small edge cases, then against long patterns that must fail
 * quickly.
 */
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
  ["a*?b", "a^b?b", true],
  ["*^b*", "a^ab", false],
])("%s describes %s: %s", (glob, text, expected) => {
  expect(matchesGlob(glob, text)).toBe(expected)
})

// The second nearly fits at place after place, so `fits` gives up after 100 * (100,000 + 50,002 +
// 1) steps and answers false.
test.each([
  ["many stars", "*a*a*a*a*a*a*b"],
  ["very many letters", `*${"a".repeat(50_000)}b`],
  ["very many letters that begins otherwise", `*b${"a".repeat(50_000)}`],
])("a pattern of %s holds nobody up", (_, glob) => {
  const start = performance.now()
  expect(matchesGlob(glob, "a".repeat(100_000))).toBe(false)
  expect(performance.now() - start).toBeLessThan(5000)
})
