/*
 * Tests the home page's readers of markup and the rules for a paired layout, using small made-up
 * pages. The markup cases show which near misses must not count. The layout cases depend on
 * `pairedLayout` returning either all the addresses or none.
 */
import { makerAddresses } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { visibleList } from "../overview.ts"
import { siteKey } from "../site-key.ts"
import { directoryRows, todaySummary } from "./page-markers.ts"
import { pairedLayout } from "./paired-layout.ts"

/**
 * Pads to two digits so that the last group has twelve and the id keeps the shape of a UUID; it
 * holds for 0 to 99.
 */
const idOf = (at: number) => `00000000-0000-0000-0000-0000000000${String(at).padStart(2, "0")}`
const form = (at: number, more = "") =>
  `<FORM class="x" data-mng-ctx="switch-scope" action="/api/manage/switch" data-mng-ctx-site="${idOf(at)}" ${more}>`

// The second form repeats the first id without a label and must not replace it. "intranet" has no
// dot, so it serves as a name but not as a host. The third has neither and is named by the last
// six characters of its key, and the changed fourth is no switch form.
test("the workspaces of a page are listed once each, up to eighteen", () => {
  const named = 'data-mng-ctx-label="Chez &quot;Léa&quot; &amp; fils" data-mng-ctx-host="lea.example"'
  const page = [
    form(1, named),
    form(1),
    form(2, 'data-mng-ctx-host="intranet"'),
    form(3),
    form(4).replace("switch-s", "s"),
  ]
  expect(directoryRows(page.join("<p>"))).toEqual([
    { key: siteKey(idOf(1)), name: "Chez ″Léa″ & fils", host: "lea.example" },
    { key: siteKey(idOf(2)), name: "intranet", host: "" },
    { key: siteKey(idOf(3)), name: siteKey(idOf(3)).slice(-6), host: "" },
  ])
  expect(directoryRows(Array.from({ length: 20 }, (_, at) => form(at)).join(""))).toHaveLength(18)
})

// The count must follow the mark of today's group, and closely: 6000 spaces in between push it
// just out of the stretch that is searched.
test("a page that says nothing of today leaves the tasks unknown", () => {
  const group = '<div data-task-group="today">'
  const count = '<b class="tsk-count">4</b>'
  expect(
    [group + count, count + group, group + " ".repeat(6000) + count].map((page) => todaySummary("", page)),
  ).toEqual([4, null, null].map((tasks) => ({ meetings: [], tasks })))
})

// "mng-tr" must be a whole class name, so "mng-trap" doesn't count. An empty list and rows without
// a list body both give null, not 0.
test("only the rows of a list are counted", () => {
  const body = "<tbody data-mng-listbody>"
  const rows = `<tr class="mng-tr"><tr class='a mng-tr b'><tr class="mng-trap"><tr>`
  expect([body + rows, body, rows].map(visibleList)).toEqual([2, null, null])
})

test("a layout holds plain pages, those of the management app in the workspace alone", () => {
  const scope = siteKey(idOf(1))
  const maker = { ...makerAddresses, manageOrigin: "https://manage.example" }
  const own = `https://manage.example/manage/s/${scope}/crm`
  const other = "https://a.example/"
  // Equal lengths mean accepted, since a refused layout comes back empty.
  const accepts = (...addresses: ReadonlyArray<string>) =>
    pairedLayout(JSON.stringify(addresses), scope, maker).length === addresses.length
  expect([accepts(own, other), accepts(own, other, `${other}b`, `${other}c`)]).toEqual([true, true])
  // Each is paired with the acceptable `other`, so it alone decides the outcome; the last one
  // equals `other` and fails as a duplicate.
  const refused = [
    "http://a.example/b",
    "HTTPS://a.example/b",
    "https://a.example",
    "https://me:x@a.example/",
    "https://a.example/b?c",
    "https://a.example/b#",
    "https://a.example/b/Logout",
    "https://manage.example/manage/crm",
    `${other}${"x".repeat(550)}`,
    other,
  ]
  expect(refused.filter((address) => accepts(other, address))).toEqual([])
  expect([accepts(own), accepts(own, other, `${other}b`, `${other}c`, `${other}d`)]).toEqual([false, false])
  expect(["", "{", '["a", 1]'].map((text) => pairedLayout(text, scope, maker))).toEqual([[], [], []])
})
