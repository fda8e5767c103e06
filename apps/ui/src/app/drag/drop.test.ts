/*
 * Checks both halves of a drop: which slot a row offers for a pointer height, and which command
 * `dropCommand` makes of an item and a slot. The small builders below give items and slots in the
 * short form that the tables use. One state serves all drop cases, so a tab or folder added to it
 * shifts the indexes that the rows expect.
 */
import { FolderId, ProfileId, SplitId, TabId } from "@ferrune/protocol"
import { describe, expect, test } from "vitest"
import { someState, someTab } from "../../../../../packages/protocol/src/testing.ts"
import { dropCommand } from "./drop.ts"
import type { DragItem, DropSlot } from "./model.ts"
import { folderHeaderSlot, pinnedTabSlot } from "./slots.ts"

/**
 * `at` is the place within the parent's level: f at 1 stands between p and q, and g at 1 stands
 * behind x inside f.
 */
const folder = (id: string, at: number, parent: string | null = null) => ({
  id: FolderId.make(id),
  profile: ProfileId.make("default"),
  name: id,
  collapsed: false,
  parent: parent === null ? null : FolderId.make(parent),
  at,
})

// Pinned: p, the folder f holding x, the folder g inside f, q. Today: a, then b beside c, then d.
const state = someState({
  tabs: [
    someTab("star", { zone: "Favorite" }),
    someTab("p", { zone: "Pinned" }),
    someTab("q", { zone: "Pinned" }),
    someTab("x", { zone: "Pinned", folder: FolderId.make("f") }),
    ...["a", "b", "c", "d"].map((id) => someTab(id)),
  ],
  folders: [folder("f", 1), folder("g", 1, "f")],
  splits: [{ id: SplitId.make("s"), tabs: [TabId.make("b"), TabId.make("c")], sizes: [0.5, 0.5] }],
})

const tab = (id: string): DragItem => ({ _tag: "Tab", id: TabId.make(id) })
const folderItem = (id: string): DragItem => ({ _tag: "Folder", id: FolderId.make(id) })
const today = (index: number): DropSlot => ({ _tag: "Zone", zone: "Today", index })
const favorite = (index: number): DropSlot => ({ _tag: "Zone", zone: "Favorite", index })
const pinned = (parent: string | null, index: number): DropSlot => ({
  _tag: "Pinned",
  folder: parent === null ? null : FolderId.make(parent),
  index,
})
const onto = (id: string): DropSlot => ({ _tag: "Onto", tab: TabId.make(id) })
const into = (id: string): DropSlot => ({ _tag: "Into", folder: FolderId.make(id) })

// Slot indexes count the dragged item, command indexes don't. For a to `today(3)`, a, b and c lie
// before the slot; without a itself that leaves index 2. For c to `today(3)`, its partner b is
// left out too, so the target is 1, where the split already starts, and no command is expected. In
// the favourites c goes alone: behind star it gets index 1.
test.each<[name: string, item: DragItem, slot: DropSlot, command: object | undefined]>([
  ["a tab before itself", tab("a"), today(0), undefined],
  ["a tab behind itself", tab("a"), today(1), undefined],
  ["a tab further down", tab("a"), today(3), { _tag: "MoveTab", id: "a", zone: "Today", index: 2 }],
  ["a split by its second tab", tab("c"), today(0), { _tag: "MoveTab", id: "c", zone: "Today", index: 0 }],
  ["a split behind itself", tab("c"), today(3), undefined],
  ["one tab of a split to the favourites", tab("c"), favorite(1), { _tag: "MoveTab", zone: "Favorite", index: 1 }],
  ["a folder to Today", folderItem("f"), today(0), undefined],
  ["a tab among folders", tab("a"), pinned(null, 2), { _tag: "MovePinnedTab", id: "a", folder: null, index: 2 }],
  ["a pinned tab past a folder", tab("p"), pinned(null, 2), { _tag: "MovePinnedTab", folder: null, index: 1 }],
  ["a folder behind itself", folderItem("f"), pinned(null, 2), undefined],
  ["a folder to the end", folderItem("f"), pinned(null, 3), { _tag: "MoveFolder", parent: null, index: 2 }],
  ["a folder within itself", folderItem("f"), pinned("g", 0), { _tag: "MoveFolder", parent: "g", index: 0 }],
  ["a tab onto another", tab("a"), onto("p"), { _tag: "CreateFolder", at: "p", add: "a" }],
  ["a tab onto itself", tab("p"), onto("p"), undefined],
  ["a folder onto a tab", folderItem("f"), onto("p"), undefined],
  ["a tab into a folder", tab("p"), into("f"), { _tag: "MovePinnedTab", id: "p", folder: "f", index: 0 }],
  ["a folder into itself", folderItem("f"), into("f"), undefined],
])("dropping %s", (_, item, slot, command) => {
  const sent = dropCommand(state, item, slot)
  // `toMatchObject` compares just the fields that a row names, so some rows leave out the id. A
  // row without a command needs its own check, as there is no object to match.
  if (command === undefined) expect(sent).toBeUndefined()
  else expect(sent).toMatchObject(command)
})

describe("a row offers", () => {
  // With index 2 and size 1, the place before the row is 2 and the one behind it is 3.
  const place = { folder: null, index: 2, size: 1 }
  const id = TabId.make("p")

  // The outer quarters of a row give places and the middle gives the tab itself. A folder, or the
  // row's own tab, can't make a folder with it, so for them the row splits at one half: 0.4 gives
  // 2 and 0.6 gives 3.
  test.each<[name: string, dragging: DragItem, part: number, slot: DropSlot]>([
    ["its place to another tab at the top", tab("a"), 0.2, pinned(null, 2)],
    ["itself to another tab in the middle", tab("a"), 0.5, onto("p")],
    ["the next place to another tab at the foot", tab("a"), 0.8, pinned(null, 3)],
    ["only places to a folder", folderItem("f"), 0.4, pinned(null, 2)],
    ["only places to its own tab", tab("p"), 0.6, pinned(null, 3)],
  ])("%s", (_, dragging, part, slot) => {
    expect(pinnedTabSlot(id, place, dragging, part)).toEqual(slot)
  })

  // The same height of 0.45 lies above the limit of one half for the first item, but below the
  // limit of one third for later ones. At 0.9 only a folded folder offers the place behind it.
  test.each<[name: string, index: number, collapsed: boolean, part: number, slot: DropSlot]>([
    ["the place before the first folder in its top half", 0, false, 0.45, pinned(null, 0)],
    ["the place before a later folder in its top third only", 2, false, 0.45, into("f")],
    ["the inside of an open folder down to its foot", 2, false, 0.9, into("f")],
    ["the place behind a folded one at its foot", 2, true, 0.9, pinned(null, 3)],
  ])("%s", (_, index, collapsed, part, slot) => {
    expect(folderHeaderSlot(FolderId.make("f"), collapsed, { ...place, index }, part)).toEqual(slot)
  })
})
