import {
  type FolderId,
  folderNode,
  type PinnedFolderNode,
  type PinnedNode,
  type PinnedTree,
  type TabId,
  tabNode,
} from "@ferrune/protocol"
import type { ImportedBookmark, ImportedFolder } from "./bookmark-file.ts"

/** The bookmarks that are no tabs yet, each address once; `skipped` counts those that are. */
export const bookmarksPlan = (
  bookmarks: ReadonlyArray<ImportedBookmark>,
  open: ReadonlySet<string>,
): { readonly added: ReadonlyArray<ImportedBookmark>; readonly skipped: number } => {
  const added = new Map<string, ImportedBookmark>()
  let skipped = 0
  for (const bookmark of bookmarks) {
    if (open.has(bookmark.url)) skipped++
    else if (!added.has(bookmark.url)) added.set(bookmark.url, bookmark)
  }
  return { added: [...added.values()], skipped }
}

interface PlacedBookmark {
  readonly tab: TabId
  readonly folders: ReadonlyArray<ImportedFolder>
}

/** Thousands of tabs come at once: they are pushed into lists of our own, and nothing is copied for each. */
type Siblings = Array<PinnedNode>

const ownCopy = (tree: PinnedTree, leaving: ReadonlySet<TabId>): Siblings =>
  tree.flatMap((node): Siblings => {
    if (node._tag === "Folder") return [{ ...node, children: ownCopy(node.children, leaving) }]
    return leaving.has(node.id) ? [] : [node]
  })

/** Puts each tab at the end of its folder. Folders that stand there already under the same names are filled up. */
export const placeBookmarks = (
  tree: PinnedTree,
  placed: ReadonlyArray<PlacedBookmark>,
  newId: () => FolderId,
): PinnedTree => {
  const top = ownCopy(tree, new Set(placed.map(({ tab }) => tab)))
  const known = new Map<string, Siblings>()

  const contentsOf = (level: Siblings, { id, name }: ImportedFolder, depth: number): Siblings => {
    const visited = known.get(id)
    if (visited !== undefined) return visited
    let folder = level.find((node): node is PinnedFolderNode => node._tag === "Folder" && node.name === name)
    if (folder === undefined) {
      folder = folderNode(newId(), name, [], depth === 0)
      level.push(folder)
    }
    const contents = folder.children as Siblings
    known.set(id, contents)
    return contents
  }

  for (const { tab, folders } of placed) folders.reduce(contentsOf, top).push(tabNode(tab))
  return top
}
