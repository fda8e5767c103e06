/*
 * Checks how pinnedTree nests and orders tabs and folders, with each case written as three short
 * strings. The first two are split at spaces and turned into records, and the tree that comes back
 * is turned into text again, so a failure shows two readable trees.
 */
import { FolderId, type PinnedFolder, ProfileId } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { someTab } from "../../../../../packages/protocol/src/testing.ts"
import { type PinnedItem, pinnedTree } from "./pinned-tree.ts"

/** Written as `name@at` or `name@at<parent`. */
const folder = (text: string): PinnedFolder => {
  // `g@0<f` yields g, 0 and f. Text that doesn't match yields an empty id and NaN as its position.
  const [, id = "", at, parent] = /^(\w+)@(\d+)(?:<(\w+))?$/.exec(text) ?? []
  return {
    id: FolderId.make(id),
    profile: ProfileId.make("default"),
    name: id,
    collapsed: false,
    parent: parent === undefined ? null : FolderId.make(parent),
    at: Number(at),
  }
}

const tab = (text: string) => {
  const [id = "", parent] = text.split("<")
  return someTab(id, { zone: "Pinned", folder: parent === undefined ? null : FolderId.make(parent) })
}

/**
 * Folders always get parentheses, so an empty folder `f()` can't be mistaken for a tab `f`.
 */
const written = (items: ReadonlyArray<PinnedItem>): string =>
  items.map((item) => (item._tag === "Tab" ? item.id : `${item.id}(${written(item.children)})`)).join(" ")

test.each([
  ["a folder stands at its position among tabs and folders", "a b", "f@0 g@2", "f() a g() b"],
  ["folders of one position keep their order", "a b", "f@1 g@1", "a f() g() b"],
  ["a position past the end is the end", "a", "f@9", "a f()"],
  ["folders nest", "a<g b<f c", "f@0 g@0<f", "f(g(a) b) c"],
  ["what lies in a missing folder stands at the top", "a<gone b", "f@2<gone", "a b f()"],
  ["folders that hold each other show nowhere", "a<f b", "f@0<g g@0<f", "b"],
  ["a folder told twice shows once", "a<f", "f@0 f@0<f", "f(a)"],
])("%s", (_, tabs, folders, tree) => {
  expect(written(pinnedTree(tabs.split(" ").map(tab), folders.split(" ").map(folder)))).toBe(tree)
})
