/*
 * Checks the search and the spelling of keys against the real list of sections, so a changed title
 * or shortcut there can fail these cases.
 */
import { shortcutKeys } from "@ferrune/interface/kit"
import { expect, test } from "vitest"
import { filterShortcuts, SHORTCUT_SECTIONS } from "./sections.ts"

// Neither the order of the words nor case nor outer spaces matter. Sections left without rows are
// absent, so a query that finds nothing compares with an empty object.
test.each([
  ["tab go", { Tabs: ["Go to Tab 1 to 8", "Go to Last Tab"] }],
  [" ZOOM ", { Page: ["Zoom In", "Zoom Out"] }],
  ["markdown tab", {}],
])("%j finds what holds every word", (query, found) => {
  const sections = filterShortcuts(query).map(({ title, rows }) => [title, rows.map((row) => row.title)])
  expect(Object.fromEntries(sections)).toEqual(found)
})

test("keys are written the way of the system", () => {
  // A title that isn't found gives an empty list of keys, which fails the comparison instead of
  // throwing.
  const keysOf = (title: string) =>
    shortcutKeys(SHORTCUT_SECTIONS.flatMap(({ rows }) => rows).find((row) => row.title === title)?.keys ?? [], false)
  expect(["Split View with New Tab", "Toggle Full Screen", "Go to Profile 1 to 9"].map(keysOf)).toEqual([
    ["Ctrl", "Alt", "="],
    ["F11"],
    ["Ctrl", "Alt", "1–9"],
  ])
})
