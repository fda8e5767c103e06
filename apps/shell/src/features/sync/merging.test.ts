import { DEFAULT_PROFILE_ID, ProfileId } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { type Item, itemKey, portableUrl, validDeletion } from "./items.ts"
import { type Checkpoint, check, type Entry, reconcile } from "./journal.ts"
import { materialize } from "./model.ts"
import { childrenOf } from "./sidebar.ts"
import { folder, pin, position, uuid } from "./sync-fixture.ts"

test.each([
  ["https://example.com/?q=token", true],
  ["https://example.com/?barcode=1#/inbox", true],
  ["https://example.com/?access_TOKEN=1", false],
  ["https://example.com/?api-key=1", false],
  ["https://example.com/#auth=1", false],
  ["https://me:secret@example.com/", false],
  ["file:///etc/passwd", false],
  ["javascript:alert(1)", false],
  ["https://example.com/".padEnd(16_385, "a"), false],
])("address %# may leave the device or not", (url, portable) => expect(portableUrl(url)).toBe(portable))

test("only what a user can delete may be deleted", () => {
  const allowed = [
    "profile/0123abcd",
    "appearance/default",
    "theme/custom-1",
    `pin/default/${uuid(1)}`,
    "folder/default/a",
  ]
  const refused = ["profile/default", "profile/..", "theme/vesk", "addressBar", "pin/default/a", "folder/default/a/b"]
  expect([...allowed, ...refused].filter(validDeletion)).toEqual(allowed)
})

/** Devices that exchange through one folder; each takes over whatever comes out. */
const devices = () => {
  const kept = new Map<string, Checkpoint>()
  return (name: string, now: number, local: ReadonlyArray<Item>) => {
    const remote = [...kept.values()].flatMap(({ entries }) => entries)
    const { entries, changes } = reconcile({ previous: kept.get(name), remote }, local, now)
    const applied = changes.flatMap(({ value }) => value ?? [])
    kept.set(name, { entries, applied })
    return applied
  }
}

const bar = (place: "Sidebar" | "TopBar" | "Unified"): Item => ({ _tag: "AddressBar", place })

test("a joining device takes what is shared and adds what is new; a deletion outlasts old copies", () => {
  const exchange = devices()
  exchange("a", 1000, [bar("TopBar"), pin(1)])
  expect(exchange("b", 2000, [bar("Sidebar"), pin(2)])).toEqual([bar("TopBar"), pin(1), pin(2)])
  expect(exchange("a", 3000, [bar("TopBar")])).toEqual([bar("TopBar"), pin(2)])
  expect(exchange("b", 4000, [bar("TopBar"), pin(1), pin(2)])).toEqual([bar("TopBar"), pin(2)])
})

test("of two edits that of the later exchange wins, even when that device's clock is behind", () => {
  const exchange = devices()
  exchange("a", 9000, [bar("Sidebar")])
  exchange("b", 1000, [bar("Sidebar")])
  exchange("a", 9500, [bar("TopBar")])
  expect(exchange("b", 1500, [bar("Unified")])).toEqual([bar("Unified")])
  expect(exchange("a", 9900, [bar("TopBar")])).toEqual([bar("Unified")])
})

test("later edits don't bring a deleted profile back", () => {
  const exchange = devices()
  const id = ProfileId.make("0123abcd")
  const work: Item = { _tag: "Profile", id, name: "Work", icon: { _tag: "Glyph", name: "home" } }
  exchange("a", 1000, [work])
  exchange("b", 2000, [])
  exchange("a", 3000, [])
  expect(
    exchange("b", 4000, [
      { ...work, name: "Office" },
      { ...pin(1), profile: id },
    ]),
  ).toEqual([])
})

test("entries that no device would write are refused", () => {
  const [entry] = reconcile({ previous: undefined, remote: [] }, [pin(1)], 1000).entries as [Entry]
  const changed = (from: string, to: string) => ({ ...entry, payload: entry.payload.replaceAll(from, to) })
  expect(check([entry, { ...entry }]).size).toBe(0)
  expect(() => check([entry, changed("example", "other")])).toThrow("Conflicting journal IDs")
  expect(() => check([{ ...entry, id: uuid(1) }])).toThrow("Invalid journal entry")
  expect(() => check([changed(",", ", ")])).toThrow("Invalid event payload")
  expect(() => check([{ ...entry, primaryKey: "addressBar" }])).toThrow("Invalid event payload")
  expect(() => check([changed("https:", "file:")])).toThrow("Invalid sync data")
  expect(() => check([changed("default", "..")])).toThrow("Invalid sync data")
})

test("whatever lost its place comes to the top level, in a steady order", () => {
  const nodes = [folder("a"), folder("b"), folder("c"), pin(1), pin(2), pin(3), pin(4)]
  const loop = [position("a", 0, "b"), position("b", 1, "a")]
  const others = [position("c", 3), position(uuid(3), 0, "c"), position(uuid(2), 0, "c"), position(uuid(4), 2, "gone")]
  const { sidebars } = materialize([...nodes, ...loop, ...others].map((value) => ({ key: itemKey(value), value })))
  const levels = [...childrenOf(sidebars.get(DEFAULT_PROFILE_ID)!)].map(([id, level]) => [
    id,
    level.map(({ id }) => id),
  ])
  expect(Object.fromEntries(levels)).toEqual({ null: ["a", "b", uuid(4), "c", uuid(1)], c: [uuid(2), uuid(3)] })
})
