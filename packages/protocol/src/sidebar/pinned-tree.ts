/*
 * Models pinned tabs and nested folders as an immutable tree, with searches and edits that recurse
 * through the folders. Edits return a new tree and leave the given one as it was, so callers must
 * use the result. `moveNode` is built from `removeNode`, `holds` and `insertNode`, and
 * `insertNode` in turn from `findFolder` and `mapFolder`. The searches take the first match, so
 * ids are expected to occur once. `describe` flattens the tree into folder records and a map from
 * tab to folder.
 */
import type { FolderId, ProfileId, TabId } from "../identifiers.ts"
import type { PinnedFolder } from "./sidebar.ts"

export interface PinnedTabNode {
  readonly _tag: "Tab"
  readonly id: TabId
}

export interface PinnedFolderNode {
  readonly _tag: "Folder"
  readonly id: FolderId
  readonly name: string
  readonly collapsed: boolean
  /**
   * The children are again a whole tree, so each function here can call itself on them.
   */
  readonly children: PinnedTree
}

export type PinnedNode = PinnedTabNode | PinnedFolderNode

/** The Pinned zone in display order. Its reading order is depth-first, a folder before its contents. */
export type PinnedTree = ReadonlyArray<PinnedNode>

export const tabNode = (id: TabId): PinnedTabNode => ({ _tag: "Tab", id })

export const folderNode = (
  id: FolderId,
  name: string,
  children: PinnedTree = [],
  collapsed = false,
): PinnedFolderNode => ({ _tag: "Folder", id, name, collapsed, children })

export const tabsOf = (tree: PinnedTree): ReadonlyArray<TabId> =>
  tree.flatMap((node) => (node._tag === "Tab" ? node.id : tabsOf(node.children)))

/**
 * A folder comes before the folders inside it, so parents precede their descendants in the result.
 */
export const foldersOf = (tree: PinnedTree): ReadonlyArray<PinnedFolderNode> =>
  tree.flatMap((node) => (node._tag === "Tab" ? [] : [node, ...foldersOf(node.children)]))

/**
 * Depth-first search that returns the folder with its contents, or undefined when no folder has
 * the id.
 */
export const findFolder = (tree: PinnedTree, id: FolderId): PinnedFolderNode | undefined => {
  for (const node of tree) {
    if (node._tag === "Tab") continue
    const found = node.id === id ? node : findFolder(node.children, id)
    if (found !== undefined) return found
  }
  return undefined
}

/** The folder that holds a node, null for the top level, and all that stands beside the node. */
export interface PinnedLevel {
  readonly parent: FolderId | null
  readonly siblings: PinnedTree
}

/**
 * Looks through a whole level before it goes into that level's folders. The `parent` argument is
 * for the recursion: it names the folder whose children are searched, so outside callers leave it
 * at null.
 */
export const levelOf = (
  tree: PinnedTree,
  id: TabId | FolderId,
  parent: FolderId | null = null,
): PinnedLevel | undefined => {
  if (tree.some((node) => node.id === id)) return { parent, siblings: tree }
  for (const node of tree) {
    const level = node._tag === "Folder" ? levelOf(node.children, id, node.id) : undefined
    if (level !== undefined) return level
  }
  return undefined
}

/** Null at the top level, undefined for a node that the tree lacks. */
export const parentOf = (tree: PinnedTree, id: TabId | FolderId): FolderId | null | undefined =>
  levelOf(tree, id)?.parent

export const childrenOf = (tree: PinnedTree, parent: FolderId | null): PinnedTree | undefined =>
  parent === null ? tree : findFolder(tree, parent)?.children

/**
 * The changed folder is not searched further, so `change` receives its original children. An
 * unknown id gives a tree with the same content.
 */
export const mapFolder = (
  tree: PinnedTree,
  id: FolderId,
  change: (folder: PinnedFolderNode) => PinnedFolderNode,
): PinnedTree =>
  tree.map((node) => {
    if (node._tag === "Tab") return node
    return node.id === id ? change(node) : { ...node, children: mapFolder(node.children, id, change) }
  })

/**
 * Takes out the node with all that it holds, and hands it back so that it can be inserted
 * elsewhere.
 */
export const removeNode = (
  tree: PinnedTree,
  id: TabId | FolderId,
): { readonly tree: PinnedTree; readonly node: PinnedNode | undefined } => {
  let removed: PinnedNode | undefined
  const without = (nodes: PinnedTree): PinnedTree =>
    nodes.flatMap((node) => {
      if (node.id === id) {
        // If an id occurs more than once, each of its nodes is dropped but only the last one met
        // is returned.
        removed = node
        return []
      }
      return node._tag === "Tab" ? node : { ...node, children: without(node.children) }
    })
  return { tree: without(tree), node: removed }
}

/** A parent that the tree lacks stands for the top level. */
export const insertNode = (tree: PinnedTree, parent: FolderId | null, index: number, node: PinnedNode): PinnedTree => {
  // A negative start would make `toSpliced` count from the end, so -3 becomes 0. A start past the
  // end appends, which is why callers can pass infinity for the last place.
  const inserted = (nodes: PinnedTree) => nodes.toSpliced(Math.max(0, index), 0, node)
  return parent === null || findFolder(tree, parent) === undefined
    ? inserted(tree)
    : mapFolder(tree, parent, (folder) => ({ ...folder, children: inserted(folder.children) }))
}

/**
 * The folder counts as holding itself, since the search starts from a list that contains the
 * folder.
 */
export const holds = (tree: PinnedTree, folder: FolderId, id: TabId | FolderId): boolean => {
  const found = findFolder(tree, folder)
  return found !== undefined && parentOf([found], id) !== undefined
}

/** The index counts the parent's children without the moved node. A folder never goes into itself. */
export const moveNode = (
  tree: PinnedTree,
  id: TabId | FolderId,
  parent: FolderId | null,
  index: number,
): PinnedTree => {
  // The node leaves before the index is applied: moving a to index 1 in "a b c" gives "b a c".
  const { tree: rest, node } = removeNode(tree, id)
  if (node === undefined) return tree
  // Without this check the target would be gone along with the moved folder, and `insertNode`
  // would put the folder at the top level instead.
  if (node._tag === "Folder" && parent !== null && holds(tree, node.id, parent)) return tree
  return insertNode(rest, parent, index, node)
}

export const dissolveFolder = (tree: PinnedTree, id: FolderId): PinnedTree =>
  tree.flatMap((node) => {
    if (node._tag === "Tab") return node
    // `flatMap` spreads the children into the folder's place, so their order and any folders among
    // them are kept.
    return node.id === id ? node.children : { ...node, children: dissolveFolder(node.children, id) }
  })

/** The folders as the interface sees them, and the folder of each tab that lies in one. */
export const describe = (
  tree: PinnedTree,
  profile: ProfileId,
): { readonly folders: ReadonlyArray<PinnedFolder>; readonly folderOfTab: ReadonlyMap<TabId, FolderId> } => {
  const folders: Array<PinnedFolder> = []
  const folderOfTab = new Map<TabId, FolderId>()
  // Goes depth-first and hands down the folder it is in, so a folder is listed before those inside
  // it.
  const visit = (nodes: PinnedTree, parent: FolderId | null) => {
    for (const [at, node] of nodes.entries()) {
      if (node._tag === "Folder") {
        // `at` is the index among all siblings, tabs included, not among the folders alone.
        folders.push({ id: node.id, profile, name: node.name, collapsed: node.collapsed, parent, at })
        visit(node.children, node.id)
      } else if (parent !== null) folderOfTab.set(node.id, parent)
    }
  }
  visit(tree, null)
  return { folders, folderOfTab }
}
