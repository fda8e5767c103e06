/*
 * Checks which styles and scripts a document gets from boosts and mods, and how saved boosts
 * survive damage. The small builders make a boost whose id is its host and a mod with content for
 * one host, and the tests compare the resulting text, since the order of the parts matters as much
 * as their presence.
 */
import { type Boost, type BoostChange, BoostId, changedBoost, emptyBoost, type ModView } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { savedBoosts } from "./saved-boosts.ts"
import { siteChanges } from "./site-changes.ts"

const boost = (host: string, change: BoostChange = {}): Boost =>
  changedBoost(emptyBoost(BoostId.make(host), host), change)

const mod = (host: string, content: { readonly css?: string; readonly js?: string }, enabled = true): ModView => ({
  manifest: { manifestVersion: 1, id: "a", name: "A", content: { host, ...content } },
  enabled,
  rows: [],
  status: "Ready",
})

test("a page gets its nearest boost, then the content of each mod for its site, in order", () => {
  const boosts = [
    boost("shop.example", { css: "a", js: "one()" }),
    boost("docs.shop.example", { css: "b", js: " two() " }),
  ]
  const mods = [
    mod("shop.example", { css: "c", js: "three()" }),
    mod("docs.shop.example", { css: "  ", js: "four()" }),
    mod("shop.example", { css: "off" }, false),
    mod("hop.example", { css: "elsewhere" }),
  ]
  const changes = (url: string) => siteChanges(boosts, mods, url)
  // The mod for hop.example stays out although shop.example ends in those letters: a host is
  // covered as a whole or from a dot on.
  expect(changes("https://www.shop.example/")).toEqual({ css: "a\nc", scripts: ["one()", "three()"] })
  // The nearer boost replaces the wider one, so "a" is missing, while mods for both hosts add up.
  // The blank style leaves no empty line, and the boost's script comes out trimmed.
  expect(changes("https://docs.shop.example/")).toEqual({ css: "b\nc", scripts: ["two()", "three()", "four()"] })
  expect(changes("about:blank")).toEqual({ css: "", scripts: [] })
})

test("a boost adds a rule for each thing that it changes, and nothing while it is off or untouched", () => {
  const cssOf = (change: BoostChange) => siteChanges([boost("a.example", change)], [], "https://a.example").css
  expect(cssOf({})).toBe("")
  expect(cssOf({ enabled: false, css: "p {}", colors: "Dark", zaps: ["p"] })).toBe("")
  const zapped = cssOf({ zaps: ["#ad", "main > p"], css: "p {}" })
  expect(zapped).toBe("#ad { display: none !important }\nmain > p { display: none !important }\np {}")
  expect(cssOf({ tint: "Rose" })).not.toContain("invert")
  expect(cssOf({ tint: "Rose", colors: "Dark" })).toMatch(/#ffc2cf; mix-blend-mode: screen; filter: invert/)
})

test("a frame is dark only in a page that is, and there also one of another site that has no ground of its own", () => {
  const boosts = [boost("a.example", { colors: "Dark" }), boost("b.example", { colors: "Sepia" })]
  const cssIn = (page: string) => siteChanges(boosts, [], "https://a.example/frame", page).css
  expect(cssIn("https://a.example/")).toContain("invert")
  // Neither page is dark, one being sepia and the other without a boost, so the frame's dark
  // colors fall back to the original and nothing is left to write.
  expect([cssIn("https://b.example/"), cssIn("https://c.example/")]).toEqual(["", ""])

  const cssOf = (url: string, isSeeThrough: boolean) =>
    siteChanges(boosts, [], url, "https://a.example/", isSeeThrough).css
  expect(cssOf("https://c.example/", false)).toBe("")
  // No boost covers c.example, so an empty one is made dark, which gives the same text as the dark
  // boost of a.example.
  expect(cssOf("https://c.example/", true)).toBe(cssIn("https://a.example/"))
})

test("a damaged boost costs only itself", () => {
  const kept = [boost("a.example"), boost("b.example", { font: "Mono" })]
  const text = savedBoosts.write(kept)
  // Only the first match is replaced, so one field of the first boost becomes a number and that
  // entry no longer decodes.
  const damaged = text.replace('"a.example"', "1")
  expect([savedBoosts.read(text), savedBoosts.readable(text)]).toEqual([kept, "Whole"])
  expect([savedBoosts.read(damaged), savedBoosts.readable(damaged)]).toEqual([[kept[1]], "Partial"])
  // Valid JSON, but without a list of boosts in it, which counts as unreadable rather than
  // partial.
  expect([savedBoosts.read("[]"), savedBoosts.readable("[]")]).toEqual([[], "Unreadable"])
})
