/*
 * Runs the link helpers on literal addresses: which ones a page may open, which site an address
 * counts to, whether a link leaves that site and how a link is written in Markdown.
 */
import { expect, test } from "vitest"
import { markdownLink, opensFromPage, registrableSiteOf, sameSite } from "./link-sites.ts"

test("pages open web, mail and blank addresses, never files, scripts or the engine's own pages", () => {
  for (const address of ["", "about:blank", "https://a.example/", "mailto:a@b.example"]) {
    expect(opensFromPage(address), address).toBe(true)
  }
  // The scheme comes from the parsed address. The parser lowers its case and drops leading spaces
  // and inner line breaks, so the disguised spellings of `javascript:` are refused like the plain
  // one.
  for (const address of [
    "not an address",
    "file:///etc/passwd",
    "JavaScript:alert(1)",
    " javascript:alert(1)",
    "java\nscript:alert(1)",
    "data:text/html,x",
    "view-source:https://a.example/",
    "chrome://settings",
  ]) {
    expect(opensFromPage(address), address).toBe(false)
  }
})

// `co.uk` alone has two labels and stays whole; `news.outlet.co.uk` keeps three, because `co`
// stands before a two-letter ending.
test.each([
  ["https://shop.example.com/a", "example.com"],
  ["https://news.outlet.co.uk/", "outlet.co.uk"],
  ["https://co.uk/", "co.uk"],
  ["http://localhost:8080/", "localhost"],
  ["http://192.168.0.1/", "192.168.0.1"],
  ["http://[::1]:80/", "[::1]"],
  ["mailto:a@b.example", null],
])("the site of %s is %s", (address, site) => expect(registrableSiteOf(address)).toBe(site))

test("a link to no site counts as staying", () => {
  expect(sameSite("https://a.example.com/", "https://b.example.com/")).toBe(true)
  expect(sameSite("https://a.example.com/", "https://example.org/")).toBe(false)
  expect(sameSite("https://a.example.com/", "mailto:a@b.example")).toBe(true)
})

test("Markdown links survive brackets and parentheses", () => {
  expect(markdownLink(" [a] \\ b ", "https://a.example/x (y)")).toBe("[\\[a\\] \\\\ b](https://a.example/x%20%28y%29)")
  // A blank title falls back to the address, which is escaped only as the target.
  expect(markdownLink(" ", "https://a.example/(x)")).toBe("[https://a.example/(x)](https://a.example/%28x%29)")
})
