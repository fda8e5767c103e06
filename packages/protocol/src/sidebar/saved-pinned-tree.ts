import type { FolderId, TabId } from "../identifiers.ts"
import {
  findFolder,
  folderNode,
  insertNode,
  type PinnedFolderNode,
  type PinnedNode,
  type PinnedTree,
  removeNode,
  tabNode,
} from "./pinned-tree.ts"
import type { SavedFolder, SavedTab, SavedTabsEntry } from "./saved-tabs.ts"
import type { TabZone } from "./sidebar.ts"

/** A saved tab entry, under the id of the tab that was made for it. */
export interface RestoredTab {
  readonly kind: "Tab"
  readonly id: TabId
  readonly zone: TabZone
  readonly folder?: FolderId | undefined
}

/** What lies in a folder that is not known yet goes to the top level. */
export const treeOfSaved = (entries: ReadonlyArray<SavedFolder | RestoredTab>): PinnedTree => {
  const top: Array<PinnedNode> = []
  const contents = new Map<FolderId | undefined, Array<PinnedNode>>()
  for (const entry of entries) {
    const siblings = contents.get(entry.folder) ?? top
    if (entry.kind === "Tab") {
      if (entry.zone === "Pinned") siblings.push(tabNode(entry.id))
    } else if (!contents.has(entry.id)) {
      const children: Array<PinnedNode> = []
      contents.set(entry.id, children)
      siblings.push(folderNode(entry.id, entry.name, children, entry.collapsed))
    }
  }
  return top
}

const savedFolder = ({ id, name, collapsed }: PinnedFolderNode, parent: FolderId | undefined): SavedFolder => ({
  kind: "Folder",
  id,
  name,
  collapsed,
  ...(parent === undefined ? {} : { folder: parent }),
})

/** A tab that `savedTab` answers nothing for is left out; its folder stays. */
export const savedOfTree = (
  tree: PinnedTree,
  savedTab: (id: TabId, folder: FolderId | undefined) => SavedTab | undefined,
): ReadonlyArray<SavedTabsEntry> => {
  const savedNodes = (nodes: PinnedTree, parent?: FolderId): ReadonlyArray<SavedTabsEntry> =>
    nodes.flatMap((node): ReadonlyArray<SavedTabsEntry> => {
      if (node._tag === "Folder") return [savedFolder(node, parent), ...savedNodes(node.children, node.id)]
      const tab = savedTab(node.id, parent)
      return tab === undefined ? [] : [tab]
    })
  return savedNodes(tree)
}

export interface SourceFolder {
  readonly id: string
  readonly name: string
}

/**
 * Puts a tab under a path of folders from elsewhere, outermost first. `made` remembers the folder
 * made for each source folder, so that the tabs of one import share them.
 */
export const placeInPath = (
  tree: PinnedTree,
  tab: TabId,
  path: ReadonlyArray<SourceFolder>,
  made: Map<string, FolderId>,
  newId: () => FolderId,
): PinnedTree => {
  let placed = removeNode(tree, tab).tree
  let parent: FolderId | null = null
  for (const source of path) {
    let folder = made.get(source.id)
    if (folder === undefined || findFolder(placed, folder) === undefined) {
      folder = newId()
      made.set(source.id, folder)
      placed = insertNode(placed, parent, Number.POSITIVE_INFINITY, folderNode(folder, source.name, [], true))
    }
    parent = folder
  }
  return insertNode(placed, parent, Number.POSITIVE_INFINITY, tabNode(tab))
}
