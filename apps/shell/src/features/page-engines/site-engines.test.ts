/*
 * Checks the pure rules behind moving between engines: which addresses may move, which engine a
 * site gets, what is saved and which history goes along. Choices are never changed in place, so
 * each toggle's result is fed into the next step.
 */
import type { PageHistory } from "@ferrune/engine"
import { expect, test } from "vitest"
import { defaultEngineOf, engineOf, savedSiteEngines, toggledEngine, trialUrl } from "./site-engines.ts"
import { switchedHistory } from "./switched-history.ts"

// Only http and https addresses without a user name or password may move.
test.each([
  ["https://example.com/a", true],
  ["http://localhost:80/", true],
  ["https://user@example.com/", false],
  ["https://:secret@example.com/", false],
  ["file:///etc/hosts", false],
  ["vesk-ui://app/index.html", false],
  ["example.com", false],
])("%s moves between engines: %s", (url, moves) => {
  expect(trialUrl(url) !== undefined).toBe(moves)
})

test("films have WebKit, unless only the end of the name is the same", () => {
  // A listed host covers its subdomains at a dot, so "notnetflix.com" doesn't match. Listing
  // music.apple.com says nothing about apple.com.
  const hosts = ["netflix.com", "www.netflix.com", "notnetflix.com", "music.apple.com", "apple.com"]
  expect(hosts.map((host) => defaultEngineOf(`https://${host}`))).toEqual([
    "WebKit",
    "WebKit",
    "Chromium",
    "WebKit",
    "Chromium",
  ])
})

test("a site's engine is saved only while it differs from its usual one", () => {
  const [film, other] = ["https://www.netflix.com", "https://www.example.com"]
  const once = toggledEngine(toggledEngine(new Map(), film), other)
  expect(savedSiteEngines.write(once)).toBe('{"sites":{"netflix.com":"Chromium","example.com":"WebKit"}}')
  expect(engineOf(once, "https://example.com")).toBe("WebKit")
  expect(engineOf(once, "https://mail.example.com")).toBe("Chromium")
  // Toggling back reaches the default again, so both entries disappear instead of being stored.
  const twice = toggledEngine(toggledEngine(once, film), other)
  expect(savedSiteEngines.write(twice)).toBe('{"sites":{}}')
  expect(savedSiteEngines.read(savedSiteEngines.write(once))).toEqual(once)
  const damaged = '{"sites":{"example.com":"Gecko"}}'
  expect([savedSiteEngines.read(damaged), savedSiteEngines.readable(damaged)]).toEqual([new Map(), "Unreadable"])
})

const A = "https://example.com/a"
const B = "https://example.com/b"
const C = "https://example.org/"
const historyOf = (index: number, ...urls: ReadonlyArray<string>): PageHistory => ({
  entries: urls.map((url) => ({ url, title: "", state: "scrolled" })),
  index,
})

// Each row gives a history, the destination, then the expected addresses and position. With A, B,
// A at index 1 the page is on B; going to C keeps A and B, drops the last A and adds C at index 2.
test.each<[string, PageHistory | null, string, ReadonlyArray<string> | null, number?]>([
  ["nothing", null, A, null],
  ["nothing of the page alone", historyOf(0, A), A, null],
  ["what lay before, and the new address", historyOf(1, A, B, A), C, [A, B, C], 2],
  ["everything when the page stays", historyOf(1, A, B, C), B, [A, B, C], 1],
  ["nothing when a file lies behind", historyOf(1, "file:///a", B), C, null],
  ["what lies behind a file ahead", historyOf(0, A, "file:///a"), C, [A, C], 1],
  ["nothing to an address that only Chromium shows", historyOf(1, A, B), "about:blank", null],
])("a page takes along %s", (_, history, destination, urls, index) => {
  // The expected entries have no state, so the "scrolled" of the old engine must not go along.
  const entries = urls?.map((url) => ({ url, title: "" }))
  expect(switchedHistory(history, destination)).toEqual(entries ? { entries, index } : null)
})
