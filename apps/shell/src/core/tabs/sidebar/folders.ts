/*
 * Edits the tree of pinned tabs and folders of a profile. Each edit is a function from the old
 * tree to a new one, which changePinned hands to browser.tabs.arrange before it publishes the
 * window. Callers name a folder or a tab, and the owning profile is looked up from it; an id that
 * leads to no owner changes nothing. The folder whose name is being edited is shared through
 * browser.tabs.renamingFolder.
 */
import { randomUUID } from "node:crypto"
import {
  childrenOf,
  cutName,
  dissolveFolder,
  FOLDER_NAME_MAX,
  FolderId,
  findFolder,
  folderNode,
  foldersOf,
  holds,
  insertNode,
  mapFolder,
  moveNode,
  NEW_FOLDER_NAME,
  type PinnedNode,
  type PinnedTree,
  parentOf,
  removeNode,
  splitOf,
  type TabId,
  tabNode,
  tabsOf,
} from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import type { ProfileRecord } from "../../state/records.ts"

const withoutTabs = (tree: PinnedTree, tabs: ReadonlyArray<TabId>): PinnedTree =>
  tabs.reduce((rest, id) => removeNode(rest, id).tree, tree)

/**
 * Each tab goes one place further than the last, which keeps their order: two tabs put in at index
 * 2 end up at 2 and 3.
 */
const withTabs = (tree: PinnedTree, parent: FolderId | null, index: number, tabs: ReadonlyArray<TabId>): PinnedTree =>
  tabs.reduce((grown, id, at) => insertNode(grown, parent, index + at, tabNode(id)), tree)

export const folderPath = (tree: ReadonlyArray<PinnedNode>, folder: FolderId): string =>
  foldersOf(tree)
    .filter(({ id }) => id === folder || holds(tree, id, folder))
    .map(({ name }) => name)
    .join(" › ")

export const makeFolders = (browser: Cores) => {
  const folderOwner = (folder: FolderId): ProfileRecord | undefined =>
    browser.profiles.all.find((profile) => findFolder(profile.pinnedTree, folder))

  // Reads the tree at the moment of the change, so edits made just before are kept. The tabs in
  // pin are those the change brings into the tree, which may come from another zone.
  const changePinned = (
    owner: ProfileRecord,
    change: (tree: PinnedTree) => PinnedTree,
    pin?: ReadonlyArray<TabId>,
  ): void => {
    browser.tabs.arrange(owner, { _tag: "SetPinned", tree: change(owner.pinnedTree), pin })
    browser.window.publish()
  }

  const changeFolder = (folder: FolderId, change: (tree: PinnedTree) => PinnedTree) => {
    const owner = folderOwner(folder)
    if (owner) changePinned(owner, change)
  }

  const movePinned = (id: TabId, folder: FolderId | null, index: number) => {
    const owner = browser.tabs.get(id)?.profile
    if (!owner || (folder !== null && !findFolder(owner.pinnedTree, folder))) return
    // A tab in a split takes the whole split along. The index counts places after the moving tabs
    // are taken out: in [a, b, c], moving a to 1 gives [b, a, c].
    const moving = splitOf(owner.splits, id)?.tabs ?? [id]
    changePinned(owner, (tree) => withTabs(withoutTabs(tree, moving), folder, index, moving), moving)
  }

  const renameFolderLater = (folder: FolderId | null) => {
    browser.tabs.renamingFolder = folder
    if (folder !== null) browser.window.ui.page.focus()
    browser.window.publish()
  }

  const createFolder = (
    owner: ProfileRecord,
    parent: FolderId | null,
    index: number,
    tabs: ReadonlyArray<TabId>,
  ): FolderId => {
    const folder = FolderId.make(randomUUID())
    // Tabs of other profiles, and ids without a tab, are left out of the new folder.
    const own = tabs.filter((id) => browser.tabs.get(id)?.profile === owner)
    const node = folderNode(folder, NEW_FOLDER_NAME, own.map(tabNode))
    changePinned(owner, (tree) => insertNode(withoutTabs(tree, own), parent, index, node), own)
    renameFolderLater(folder)
    return folder
  }

  const createFolderAt = (target: TabId, dropped: TabId) => {
    const owner = browser.tabs.get(target)?.profile
    if (!owner || target === dropped || browser.tabs.get(dropped)?.profile !== owner) return
    // The place is measured without the dropped tab, because createFolder takes the tabs out
    // before it inserts. When a is dropped on b in [a, b], the folder belongs at 0, not at 1.
    const tree = withoutTabs(owner.pinnedTree, [dropped])
    const parent = parentOf(tree, target)
    // Undefined means that the target isn't in the tree, whereas null is the top level.
    if (parent === undefined) return
    const index = childrenOf(tree, parent)?.findIndex(({ id }) => id === target) ?? 0
    createFolder(owner, parent, index, [target, dropped])
  }

  const renameFolder = (folder: FolderId, text: string) => {
    if (browser.tabs.renamingFolder === folder) browser.tabs.renamingFolder = null
    const name = cutName(text, FOLDER_NAME_MAX)
    // A blank name ends the renaming but leaves the old name in place.
    if (name !== "") changeFolder(folder, (tree) => mapFolder(tree, folder, (node) => ({ ...node, name })))
    browser.window.publish()
  }

  const removeFolder = (folder: FolderId, closeTabs: boolean) => {
    const owner = folderOwner(folder)
    const node = owner && findFolder(owner.pinnedTree, folder)
    if (!owner || !node) return
    if (closeTabs) browser.tabs.removeTogether(tabsOf([node]), true)
    changePinned(owner, (tree) => (closeTabs ? removeNode(tree, folder).tree : dissolveFolder(tree, folder)))
    // The folder being renamed may have been inside the removed one. If its contents moved out
    // instead, it still has an owner and its renaming goes on.
    if (browser.tabs.renamingFolder !== null && !folderOwner(browser.tabs.renamingFolder)) renameFolderLater(null)
  }

  return {
    folderOwner,
    movePinned,
    moveFolder: (folder: FolderId, parent: FolderId | null, index: number) =>
      changeFolder(folder, (tree) => moveNode(tree, folder, parent, index)),
    renameFolderLater,
    createFolder,
    createFolderAt,
    newFolder: () => void createFolder(browser.profiles.shown, null, 0, []),
    renameFolder,
    toggleFolderCollapsed: (folder: FolderId) =>
      changeFolder(folder, (tree) => mapFolder(tree, folder, (node) => ({ ...node, collapsed: !node.collapsed }))),
    removeFolder,
  }
}
