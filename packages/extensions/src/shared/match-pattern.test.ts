import { expect, test } from "vitest"
import { covers, isSite, matchesPattern } from "./match-pattern.ts"

test.each([
  ["https://a.test/docs/*", "https://a.test/docs", true],
  ["https://a.test/docs/*", "https://a.test/docs/one?two", true],
  ["https://a.test/docs/*", "https://a.test/docsother", false],
  ["https://a.test/docs/*", "https://a.test/docs?one", false],
  ["*://*.a.test/*", "http://deep.a.test:81/", true],
  ["*://*.a.test/*", "https://a.test.other/", false],
  ["https://a.test/*", "https://name:password@a.test/", true],
  ["https://a.test/*", "https://a.test:80@other.test/", false],
  ["https://*.a.test/*", "https://other.test/@a.test/", false],
  // Chromium ends the host there.
  ["*://*.a.test/*", "http://other.test\\@a.test/", false],
  ["*://*.a.test/*", "http://other.test?.a.test/", false],
  ["*://*.a.test/*", "http://other.test\\.a.test/", false],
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

test("a site is neither a file nor what only looks like one", () => {
  const sites = ["https://a.test/", "http://a.invalid.test:81", "https://a.test/?b.invalid/", "wss://localhost/"]
  const others = [
    "file:///a",
    "https://a.invalid",
    "https://a.ext.invalid:443/b",
    "about:blank",
    "chrome-extension://a/",
  ]
  expect([...sites, ...others].filter(isSite)).toEqual(sites)
})
