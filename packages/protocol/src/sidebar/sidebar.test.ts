/*
 * Tests what the tab schema accepts and which tabs clearing Today returns. Both tests build their
 * rows with `tab`, which fills in each field the schema requires.
 */
import { Option, Schema } from "effect"
import { expect, test } from "vitest"
import { SplitId, TabId } from "../identifiers.ts"
import { clearedToday } from "./clear-today.ts"
import { Tab, type TabZone } from "./sidebar.ts"

const tab = (id: string, zone: TabZone): Tab => ({
  id: TabId.make(id),
  url: "https://example.org/",
  title: "Example",
  zone,
  folder: null,
  favicon: null,
  tint: null,
  color: "#aabbcc",
  loading: false,
  canGoBack: false,
  canGoForward: false,
  audible: false,
  muted: false,
  problem: { _tag: "LoadFailed", code: -105, description: "Name not resolved" },
  waking: false,
  asleep: true,
  snapshot: null,
  certificateError: false,
  name: null,
})

test("a tab's row passes without the keys it doesn't know, and is refused when a field is wrong", () => {
  const decode = Schema.decodeUnknownOption(Tab)
  const row = tab("1", "Today")
  // An unknown key does not fail the decoding; it is dropped, so the result equals the plain row.
  expect(decode({ ...row, added: true })).toEqual(Option.some(row))

  const { folder: _, ...withoutFolder } = row
  // Each value breaks one rule: a missing key where null would do, a color in capitals, a short
  // color, an unknown zone and a fractional code.
  const wrong = [
    withoutFolder,
    { ...row, color: "#AABBCC" },
    { ...row, color: "#abc" },
    { ...row, zone: "Other" },
    { ...row, problem: { _tag: "LoadFailed", code: 1.5, description: "" } },
  ]
  expect(wrong.filter((value) => Option.isSome(decode(value)))).toEqual([])
})

test("clearing Today keeps what is on screen and everything pinned", () => {
  const tabs = [tab("1", "Favorite"), tab("2", "Pinned"), tab("3", "Today"), tab("4", "Today"), tab("5", "Today")]
  const split = { id: SplitId.make("s"), tabs: [TabId.make("3"), TabId.make("4")], sizes: [0.5, 0.5] }
  const cleared = (active: string | null) =>
    clearedToday(tabs, [split], active === null ? null : TabId.make(active)).map((tab) => tab.id)

  // Tab 4 shares a split with 3, so both are on screen and only 5 is cleared.
  expect(cleared("4")).toEqual(["5"])
  expect(cleared("5")).toEqual(["3", "4"])
  // With no active tab, nothing in Today is kept, not even the split.
  expect(cleared(null)).toEqual(["3", "4", "5"])
})
