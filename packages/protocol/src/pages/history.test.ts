import { expect, test } from "vitest"
import { describeVisit, type HistoryEntry, isRemembered, MAX_HISTORY, mergeHistory, recordVisit } from "./history.ts"

const entry = (url: string, over: Partial<HistoryEntry> = {}): HistoryEntry => ({
  url: `https://${url}/`,
  title: url,
  favicon: null,
  lastVisit: 10,
  visits: 3,
  ...over,
})
const page = (url: string, title = "") => ({ url: `https://${url}/`, title })
const addresses = (history: ReadonlyArray<HistoryEntry>) => history.map(({ url }) => url.slice(8, -1))

test("only web addresses are remembered", () => {
  expect(["HTTPS://a.com", "http://a.com"].every(isRemembered)).toBe(true)
  expect(["about:blank", "file:///etc/hosts", "vesk://settings", "data:text/plain,x"].some(isRemembered)).toBe(false)
  const history = [entry("a")]
  expect(recordVisit(history, { url: "about:blank", title: "" }, 20)).toBe(history)
})

test("a visit moves its address to the front, counts, and keeps a known title and icon", () => {
  const history = [entry("a"), entry("b", { favicon: "icon" })]
  expect(recordVisit(history, page("b"), 20)).toEqual([
    entry("b", { favicon: "icon", lastVisit: 20, visits: 4 }),
    entry("a"),
  ])
  expect(recordVisit([], page("a", "A"), 20)).toEqual([entry("a", { title: "A", lastVisit: 20, visits: 1 })])
})

test("a rewritten address takes over its entry instead of counting a visit", () => {
  const history = [entry("a"), entry("b", { visits: 7 })]
  expect(recordVisit(history, page("c"), 20, "https://a/")).toEqual([
    entry("c", { title: "a", lastVisit: 20 }),
    entry("b", { visits: 7 }),
  ])
  expect(recordVisit(history, page("b"), 20, "https://a/")).toEqual([entry("b", { lastVisit: 20, visits: 8 })])
})

test("the oldest entries give way to new ones", () => {
  const full = Array.from({ length: MAX_HISTORY }, (_, at) => entry(String(at)))
  const history = recordVisit(full, page("new"), 20)
  expect([history.length, history[0]?.url, history.at(-1)?.url]).toEqual([1000, "https://new/", "https://998/"])
})

test("a page's description changes its entry in place, or nothing at all", () => {
  const history = [entry("a"), entry("b")]
  expect(describeVisit(history, page("b", "B"))).toEqual([entry("a"), entry("b", { title: "B" })])
  expect(describeVisit(history, { ...page("b"), favicon: "" })).toBe(history)
  expect(describeVisit(history, page("c", "C"))).toBe(history)
})

test("imported visits fill gaps, never lower a count or a time, and sort in by their last visit", () => {
  const history = [entry("a", { lastVisit: 30 }), entry("b", { title: "" })]
  const imported = [
    entry("a", { title: "other", lastVisit: 5, visits: 9 }),
    entry("c", { lastVisit: 20 }),
    entry("b", { title: "B", visits: 1 }),
    entry("c", { lastVisit: 40 }),
    entry("x", { url: "file:///x" }),
  ]
  const merged = mergeHistory(history, imported)
  expect(merged).toEqual([
    entry("c", { lastVisit: 40 }),
    entry("a", { lastVisit: 30, visits: 9 }),
    entry("b", { title: "B" }),
  ])
  const many = Array.from({ length: 1500 }, (_, at) => entry(String(at), { lastVisit: at }))
  expect(addresses(mergeHistory(history, many)).at(-1)).toBe("500")
})
