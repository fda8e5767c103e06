/*
 * Tests edits of the pinned tree and its settling against the tab order, with trees written as
 * short strings. `drawn` turns a tree into such a string, so an expected result shows nesting and
 * folding at a glance. Most cases start from `treeWith`, which can fold either of its two folders.
 * The edits return new trees, so the tests can share one constant `tree`.
 */
import { expect, describe as group, test } from "vitest"
import { FolderId, ProfileId, TabId } from "../identifiers.ts"
import { settle } from "./pinned-order.ts"
import {
  describe,
  dissolveFolder,
  folderNode,
  insertNode,
  moveNode,
  type PinnedTree,
  parentOf,
  removeNode,
  tabNode,
} from "./pinned-tree.ts"
import type { TabOrder } from "./tab-order.ts"

/**
 * Tab ids double as the letters in the drawings.
 */
const tab = (id: string) => tabNode(TabId.make(id))
const [outer, inner] = [FolderId.make("outer"), FolderId.make("inner")]

/** "a (b [c]) d": round brackets are the folder `outer`, square ones `inner`; a star marks a folded one. */
const drawn = (tree: PinnedTree): string =>
  tree
    .map((node) => {
      if (node._tag === "Tab") return node.id
      const content = `${node.collapsed ? "*" : ""}${drawn(node.children)}`
      return node.id === outer ? `(${content})` : `[${content}]`
    })
    .join(" ")

/**
 * Unfolded, this draws as "a (b [c] d) e"; folding adds a star after the opening bracket.
 */
const treeWith = ({ outerFolded = false, innerFolded = false } = {}): PinnedTree => [
  tab("a"),
  folderNode(outer, "Outer", [tab("b"), folderNode(inner, "Inner", [tab("c")], innerFolded), tab("d")], outerFolded),
  tab("e"),
]
const tree = treeWith()

group("changing the tree", () => {
  // The edits run while this table is built, all on the same `tree`, so one that changed its input
  // would spoil the later rows.
  test.each<[string, PinnedTree, string]>([
    ["a low index inserts first", insertNode(tree, inner, -3, tab("n")), "a (b [n c] d) e"],
    ["a high index inserts last", insertNode(tree, outer, 9, tab("n")), "a (b [c] d n) e"],
    ["an unknown parent is the top level", insertNode(tree, FolderId.make("x"), 1, tab("n")), "a n (b [c] d) e"],
    ["a folder goes with all that it holds", removeNode(tree, outer).tree, "a e"],
    ["a folder moves whole", moveNode(tree, inner, null, 1), "a [c] (b d) e"],
    ["a folder does not go into itself", moveNode(tree, outer, outer, 0), "a (b [c] d) e"],
    ["a folder does not go into its contents", moveNode(tree, outer, inner, 0), "a (b [c] d) e"],
    ["a dissolved folder leaves its contents in place", dissolveFolder(tree, inner), "a (b c d) e"],
    ["dissolving keeps inner folders", dissolveFolder(tree, outer), "a b [c] d e"],
  ])("%s", (_, changed, expected) => expect(drawn(changed)).toBe(expected))
})

// Covers the flat form of the tree, in which nesting is told by parent ids and positions.
test("folders are described with their place among tabs and folders", () => {
  const profile = ProfileId.make("default")
  const { folders, folderOfTab } = describe(tree, profile)
  // Both folders have `at` 1, because the tab before each of them, a and b, counts as well.
  expect(folders).toEqual([
    { id: outer, profile, name: "Outer", collapsed: false, parent: null, at: 1 },
    { id: inner, profile, name: "Inner", collapsed: false, parent: outer, at: 1 },
  ])
  // The tabs a and e have no entry, since they stand at the top level.
  expect(Object.fromEntries(folderOfTab)).toEqual({ b: outer, c: inner, d: outer })
  // Null means found at the top level, undefined means not found; callers have to tell the two
  // apart.
  expect([parentOf(tree, TabId.make("a")), parentOf(tree, inner), parentOf(tree, TabId.make("x"))]).toEqual([
    null,
    outer,
    undefined,
  ])
})

group("settling the tree against the pinned tabs", () => {
  // The third column is the order of the pinned tabs, the fourth the settled tree. In "m b n" the
  // tab m has none before it and goes to index 0, while n is last and is appended to the top
  // level, although b before it lies in a folder.
  test.each<[string, PinnedTree, string, string]>([
    ["a new tab follows the one before it into its folder", tree, "a b c n d e", "a (b [c n] d) e"],
    ["it stays out of a folded folder", treeWith({ innerFolded: true }), "a b c n d e", "a (b [*c] n d) e"],
    ["the outermost folded folder counts", treeWith({ outerFolded: true }), "a b c n d e", "a (*b [c] d) n e"],
    ["the first and last tab stand at the top level", [folderNode(outer, "", [tab("b")])], "m b n", "m (b) n"],
    ["new tabs follow each other", [], "a b c", "a b c"],
    ["tabs that are not pinned go, their folders stay", tree, "e", "([]) e"],
    ["a repeated tab stands once", [folderNode(outer, "", [tab("a")]), tab("a"), tab("b")], "a b", "(a) b"],
  ])("%s", (_, before, pinned, expected) => {
    // Each tab is Pinned here, so only the tree matters and the returned order is left to the next
    // test.
    const order: TabOrder = pinned.split(" ").map((id) => ({ id: TabId.make(id), zone: "Pinned" }))
    expect(drawn(settle(before, order).tree)).toBe(expected)
  })

  test("the order follows the tree, between favorites and Today's tabs", () => {
    const order: TabOrder = [
      { id: TabId.make("t"), zone: "Today" },
      { id: TabId.make("b"), zone: "Pinned" },
      { id: TabId.make("f"), zone: "Favorite" },
      { id: TabId.make("a"), zone: "Pinned" },
    ]
    // The order has b before a, but the tree has a first, and the tree decides among tabs that it
    // already holds.
    expect(settle([tab("a"), tab("b")], order).order.map((row) => row.id)).toEqual(["f", "a", "b", "t"])
  })
})
