import { expect, test } from "vitest"
import { covers, matchesPattern } from "./match-pattern.ts"

test.each([
  ["https://a.test/docs/*", "https://a.test/docs", true],
  ["https://a.test/docs/*", "https://a.test/docs/one?two", true],
  ["https://a.test/docs/*", "https://a.test/docsother", false],
  ["https://a.test/docs/*", "https://a.test/docs?one", false],
  ["*://*.a.test/*", "http://deep.a.test:81/", true],
  ["*://*.a.test/*", "https://a.test.other/", false],
  ["https://a.test/*/end", "https://a.test/x/y/end", true],
])("%s and %s match: %s", (pattern, url, expected) => {
  expect(matchesPattern(pattern, url)).toBe(expected)
})

test.each([
  ["<all_urls>", "*://*/*", true],
  ["https://*/*", "https://a.test/docs/*", true],
  ["https://*/*", "*://*/*", false],
  ["https://*.a.test/*", "https://*.b.a.test/*", true],
  ["https://*.a.test/*", "https://ba.test/*", false],
  ["https://any.test/*", "https://*.test/*", false],
  ["https://a.test:81/*", "https://a.test/*", false],
  ["https://a.test/docs/*", "https://a.test/*", false],
  ["nonsense", "other", false],
])("%s covers %s: %s", (wide, narrow, expected) => {
  expect(covers(wide, narrow)).toBe(expected)
})
