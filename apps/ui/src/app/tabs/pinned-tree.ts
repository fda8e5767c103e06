/*
 * Builds the tree of pinned tabs and folders out of flat lists and looks up single levels in it.
 * Both lists are grouped by parent first, then the levels are built from the top down, each folder
 * asking for its own children. Ids are struck from a shared set as folders are placed, which is
 * why the grouping has to be complete before the first level is built.
 */
import type { BrowserState, FolderId, PinnedFolder, Tab } from "@ferrune/protocol"

export type PinnedItem =
  | { readonly _tag: "Tab"; readonly id: Tab["id"]; readonly tab: Tab }
  | {
      readonly _tag: "Folder"
      readonly id: FolderId
      readonly folder: PinnedFolder
      readonly children: ReadonlyArray<PinnedItem>
    }

/** The pinned tabs in their folders. What lies in a folder that isn't there stands at the top level. */
export const pinnedTree = (
  tabs: ReadonlyArray<Tab>,
  folders: ReadonlyArray<PinnedFolder>,
): ReadonlyArray<PinnedItem> => {
  const known = new Set(folders.map(({ id }) => id))
  const levelOf = (parent: FolderId | null) => (parent !== null && known.has(parent) ? parent : null)
  const tabsAt = Map.groupBy(tabs, ({ folder }) => levelOf(folder))
  const foldersAt = Map.groupBy(folders, ({ parent }) => levelOf(parent))

  const level = (parent: FolderId | null): ReadonlyArray<PinnedItem> => {
    // Deleting an id succeeds once, so a folder told twice is placed once. Folders that hold each
    // other are never reached from the top. The filter makes a new array, so sorting leaves the
    // grouped one alone, and folders of equal `at` keep their order.
    const waiting = (foldersAt.get(parent) ?? []).filter(({ id }) => known.delete(id)).sort((a, b) => a.at - b.at)
    const items: Array<PinnedItem> = []
    const place = (folder: PinnedFolder) =>
      items.push({ _tag: "Folder", id: folder.id, folder, children: level(folder.id) })
    let next = 0
    for (const tab of tabsAt.get(parent) ?? []) {
      // `at` counts the items already on this level, folders included: with tabs a b and folders
      // f@0 g@2, f and a come first, then g at 2, then b.
      for (let folder = waiting[next]; folder !== undefined && folder.at <= items.length; folder = waiting[next]) {
        next += 1
        place(folder)
      }
      items.push({ _tag: "Tab", id: tab.id, tab })
    }
    for (const folder of waiting.slice(next)) place(folder)
    return items
  }
  return level(null)
}

export const pinnedTreeOf = ({ tabs, folders, activeProfileId }: BrowserState): ReadonlyArray<PinnedItem> =>
  pinnedTree(
    tabs.filter(({ zone }) => zone === "Pinned"),
    folders.filter(({ profile }) => profile === activeProfileId),
  )

/** What stands in a folder, or at the top level; nothing for a folder that isn't there. */
export const levelItems = (items: ReadonlyArray<PinnedItem>, folder: FolderId | null): ReadonlyArray<PinnedItem> => {
  if (folder === null) return items
  for (const item of items) {
    if (item._tag === "Tab") continue
    if (item.id === folder) return item.children
    const found = levelItems(item.children, folder)
    // An empty result may mean an empty folder or none; searching on is harmless, as both end in
    // an empty list.
    if (found.length > 0) return found
  }
  return []
}
