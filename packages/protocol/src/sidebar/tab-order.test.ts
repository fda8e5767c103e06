/*
 * Tests moving, gathering and removing tabs in an order split into zones. Orders are written as
 * short strings, and results are drawn with the zone's initial before each id.
 */
import { expect, test } from "vitest"
import { TabId } from "../identifiers.ts"
import type { TabZone } from "./sidebar.ts"
import { gatherTabs, moveTabs, placeInZone, type TabOrder, withoutTab } from "./tab-order.ts"

const ids = (text: string) => text.split(" ").map((id) => TabId.make(id))
const zones: Record<string, TabZone> = { f: "Favorite", p: "Pinned", t: "Today" }
/**
 * The first letter of an id sets its starting zone, so "P:t1" shows a tab that came from Today.
 */
const orderOf = (text: string): TabOrder => ids(text).map((id) => ({ id, zone: zones[id[0]!]! }))
const drawn = (order: TabOrder) => order.map((row) => `${row.zone[0]}:${row.id}`).join(" ")

// Columns are the order, the moving tabs, the target zone, the index in that zone and the result.
// Repeated and unknown ids are ignored, and even when nothing moves the result is sorted by zone.
test.each<[string, string, TabZone, number, string]>([
  ["t1 f1 p1 p2", "t1", "Pinned", 0, "F:f1 P:t1 P:p1 P:p2"],
  ["f1 p1 p2 t1", "t1", "Pinned", -1, "F:f1 P:t1 P:p1 P:p2"],
  ["f1 p1 p2 t1", "t1", "Pinned", Number.POSITIVE_INFINITY, "F:f1 P:p1 P:p2 P:t1"],
  ["f1 p1 t1", "t1", "Pinned", Number.NaN, "F:f1 P:p1 P:t1"],
  ["t1 t2 t3", "t2", "Today", 1, "T:t1 T:t2 T:t3"],
  ["f1 t1 t2", "t2 t1 t2 gone", "Pinned", 0, "F:f1 P:t2 P:t1"],
  ["f1 p1", "p1", "Today", 4, "F:f1 T:p1"],
  ["t1 f1", "gone", "Pinned", 0, "F:f1 T:t1"],
])("in %s, %s moves to %s %d", (order, moving, zone, index, expected) => {
  expect(drawn(moveTabs(orderOf(order), ids(moving), zone, index))).toBe(expected)
})

test("tabs gather where the anchor stands, which may be one of them", () => {
  const order = orderOf("p1 p2 p3 p4 t1")
  expect(drawn(gatherTabs(order, ids("p2 p4"), "Pinned", TabId.make("p2")))).toBe("P:p1 P:p2 P:p4 P:p3 T:t1")
  // Only p2 stays before the anchor, so the group follows it in the given order, with p4 behind.
  expect(drawn(gatherTabs(order, ids("t1 p1 p3"), "Pinned", TabId.make("p3")))).toBe("P:p2 P:t1 P:p1 P:p3 P:p4")
})

test("the tab that takes the place of the active one becomes active", () => {
  const after = (active: string, gone: string) =>
    withoutTab(orderOf("p1 t1 t2"), TabId.make(active), TabId.make(gone)).active
  // The next tab takes over from p1; t2 is last, so the one before it does. Removing another or an
  // unknown tab leaves t1 active.
  expect([after("p1", "p1"), after("t2", "t2"), after("t1", "t2"), after("t1", "gone")]).toEqual([
    "t1",
    "t1",
    "t1",
    "t1",
  ])
  expect(withoutTab(orderOf("t1"), TabId.make("t1"), TabId.make("t1"))).toEqual({ order: [], active: null })
})

test("a tab's place counts the tabs of its zone", () => {
  // The favorite is not counted, so p2 has index 1 although it is third overall.
  expect(placeInZone(orderOf("f1 p1 p2 t1"), TabId.make("p2"))).toEqual({ zone: "Pinned", index: 1 })
  expect(placeInZone(orderOf("f1"), TabId.make("p2"))).toBeUndefined()
})
