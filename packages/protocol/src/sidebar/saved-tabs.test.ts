/*
 * Tests that pinned trees survive being saved and read again, that imported tabs share folders,
 * and that long histories are cut. The first test follows the full path: tree to entries, entries
 * to JSON text, through the schema, and back to a tree. The others feed in damaged entries,
 * deleted folders and indexes out of range.
 */
import { Schema } from "effect"
import { expect, test } from "vitest"
import { FolderId, TabId } from "../identifiers.ts"
import { folderNode, type PinnedTree, removeNode, tabNode } from "./pinned-tree.ts"
import { placeInPath, type RestoredTab, savedOfTree, treeOfSaved } from "./saved-pinned-tree.ts"
import { isSavedTab, SavedTabs, trimHistory } from "./saved-tabs.ts"

const tab = (id: string) => tabNode(TabId.make(id))
const [outer, inner] = [FolderId.make("outer"), FolderId.make("inner")]

test("a pinned tree comes back from its saved text", () => {
  const tree: PinnedTree = [
    tab("1"),
    folderNode(outer, "Outer", [folderNode(inner, "Inner", [tab("2")], true), tab("3")]),
    folderNode(FolderId.make("empty"), "Empty"),
  ]
  // The tab's id is stored as its url, so the restored tab can get the same id back. At the top
  // level the `folder` key is left out rather than set to undefined.
  const saved = savedOfTree(tree, (id, folder) => ({ url: id, zone: "Pinned", ...(folder && { folder }) }))
  const read = Schema.decodeUnknownSync(SavedTabs)(JSON.parse(JSON.stringify(saved)))
  const restored = read.map((entry) =>
    isSavedTab(entry)
      ? ({ kind: "Tab", id: TabId.make(entry.url), zone: entry.zone, folder: entry.folder } satisfies RestoredTab)
      : entry,
  )
  expect(treeOfSaved(restored)).toEqual(tree)
})

test("damaged folder entries lose no tab", () => {
  const folder = { kind: "Folder", id: outer, name: "Outer", collapsed: false } as const
  const pinned = (id: string, within: FolderId) =>
    ({ kind: "Tab", id: TabId.make(id), zone: "Pinned", folder: within }) as const
  // Tab 1 names a folder not met yet and goes to the top level, as does the folder that names
  // itself as parent. The second entry with the same id is skipped, so the name stays "Outer" and
  // tab 2 lands inside.
  const entries = [pinned("1", outer), { ...folder, folder: outer }, { ...folder, name: "Again" }, pinned("2", outer)]
  expect(treeOfSaved(entries)).toEqual([tab("1"), folderNode(outer, "Outer", [tab("2")])])
})

test("imported tabs share the folders of their path, until one is deleted", () => {
  const made = new Map<string, FolderId>()
  let count = 0
  const place = (tree: PinnedTree, id: string) =>
    placeInPath(
      tree,
      TabId.make(id),
      [
        { id: "x", name: "X" },
        { id: "y", name: "Y" },
      ],
      made,
      () => FolderId.make(`new ${++count}`),
    )
  const folder = (number: number, name: string, children: PinnedTree) =>
    folderNode(FolderId.make(`new ${number}`), name, children, true)

  // The first call makes "new 1" and "new 2"; the second finds both in `made` and only adds its
  // tab.
  const tree = place(place([tab("1"), tab("2")], "2"), "1")
  expect(tree).toEqual([folder(1, "X", [folder(2, "Y", [tab("2"), tab("1")])])])
  const pruned = removeNode(tree, FolderId.make("new 2")).tree
  // `made` still maps y to the deleted "new 2", which the tree lacks, so a third folder is made
  // inside the surviving X.
  expect(place(pruned, "3")).toEqual([folder(1, "X", [folder(3, "Y", [tab("3")])])])
})

// At entry 10 there are only ten entries before the current one, so 10 + 1 + 50 = 61 are kept and
// the index stays 10.
test.each([
  [120, { first: "70", length: 101, index: 50 }],
  [10, { first: "0", length: 61, index: 10 }],
  [200, undefined],
  [-1, undefined],
])("a history at entry %i keeps its neighbours", (index, expected) => {
  const entries = Array.from({ length: 200 }, (_, at) => ({ url: `${at}`, title: "", state: "scrolled" }))
  const trimmed = trimHistory({ entries, index })
  expect(trimmed && { first: trimmed.entries[0]?.url, length: trimmed.entries.length, index: trimmed.index }).toEqual(
    expected,
  )
  expect(trimmed?.entries.some((entry) => "state" in entry) ?? false).toBe(false)
})
