import { matchesPattern } from "@ferrune/platform/shared/address-pattern.ts"
import { expect, it } from "vitest"
import { installWarnings } from "./install-warnings.ts"

const ALL_SITES = "Read and change all your data on all websites"
const on = (sites: string) => [`Read and change your data on ${sites}`]
const hosts = (...patterns: ReadonlyArray<string>) => ({ host_permissions: patterns })

it.each([
  [{ permissions: ["tabs", "history", "storage"] }, ["Read and change your browsing history"]],
  [{ permissions: ["tabs", "favicon", "<all_urls>", "downloads"] }, [ALL_SITES, "Manage your downloads"]],
  [{ permissions: ["bookmarks", "proxy"] }, [ALL_SITES, "Read and change your bookmarks"]],
  [{ content_scripts: [{ matches: ["*://*/*"] }, "odd", { matches: "odd" }] }, [ALL_SITES]],
  [hosts("*://*.com/*"), [ALL_SITES]],
  [hosts("https://*.one.test/*", "https://www.one.test/*", "https://one.test:8080/*"), on("all one.test sites")],
  [hosts("https://one.test/*", "http://two.test/a/b"), on("one.test and two.test")],
  [hosts("https://a.test/", "https://b.test/", "https://c.test/"), on("a.test, b.test, and c.test")],
  [hosts("https://a.test/", "https://b.test/", "https://c.test/", "wss://d.test/"), on("a number of websites")],
  [hosts("file:///*", "chrome-extension://abc/*", "nonsense"), []],
  [{ permissions: ["novelty", 7] }, ["Use the “novelty” permission"]],
  [{ permissions: { tabs: true }, host_permissions: ["<all_urls>"] }, []],
  [null, []],
])("tells what an extension with %j may do", (manifest, warnings) => {
  expect(installWarnings(manifest)).toEqual(warnings)
})

it.each([
  "<all_urls>",
  "*://*/*",
  "https://*:443/*",
  "https://*.test/*",
  "HTTPS://*/*",
  "https://*./*",
  "https://a.test:*/*",
])("names the site of %s just when the extension can reach it", (pattern) => {
  const reached = ["https://a.test/", "https://a.test:443/", "https://a.test./"].some((url) =>
    matchesPattern(pattern, url),
  )
  expect(installWarnings(hosts(pattern)).length > 0).toBe(reached)
})
