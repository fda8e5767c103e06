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
  type PinnedTree,
  parentOf,
  removeNode,
  splitOf,
  type TabId,
  tabNode,
  tabsOf,
} from "@ferrune/protocol"
import type { BrowserContext } from "../../context.ts"
import type { SidebarOperations } from "../../operations.ts"
import type { ProfileRecord } from "../../state/records.ts"

type Folders = Pick<
  SidebarOperations,
  | "folderOwner"
  | "folderPath"
  | "movePinnedTab"
  | "moveFolder"
  | "renameFolderLater"
  | "createFolder"
  | "createFolderAt"
  | "newFolder"
  | "renameFolder"
  | "toggleFolderCollapsed"
  | "removeFolder"
>

const withoutTabs = (tree: PinnedTree, tabs: ReadonlyArray<TabId>): PinnedTree =>
  tabs.reduce((rest, id) => removeNode(rest, id).tree, tree)

const withTabs = (tree: PinnedTree, parent: FolderId | null, index: number, tabs: ReadonlyArray<TabId>): PinnedTree =>
  tabs.reduce((grown, id, at) => insertNode(grown, parent, index + at, tabNode(id)), tree)

export const folderPath: SidebarOperations["folderPath"] = (tree, folder) =>
  foldersOf(tree)
    .filter(({ id }) => id === folder || holds(tree, id, folder))
    .map(({ name }) => name)
    .join(" › ")

export const makeFolders = (browser: BrowserContext): Folders => {
  const folderOwner: Folders["folderOwner"] = (folder) =>
    browser.profiles.find((profile) => findFolder(profile.pinnedTree, folder))

  const changePinned = (
    owner: ProfileRecord,
    change: (tree: PinnedTree) => PinnedTree,
    pin?: ReadonlyArray<TabId>,
  ): void => {
    browser.arrange(owner, { _tag: "SetPinned", tree: change(owner.pinnedTree), pin })
    browser.publish()
  }

  const changeFolder = (folder: FolderId, change: (tree: PinnedTree) => PinnedTree) => {
    const owner = folderOwner(folder)
    if (owner) changePinned(owner, change)
  }

  const movePinnedTab: Folders["movePinnedTab"] = (id, folder, index) => {
    const owner = browser.tabs.get(id)?.profile
    if (!owner || (folder !== null && !findFolder(owner.pinnedTree, folder))) return
    const moving = splitOf(owner.splits, id)?.tabs ?? [id]
    changePinned(owner, (tree) => withTabs(withoutTabs(tree, moving), folder, index, moving), moving)
  }

  const renameFolderLater: Folders["renameFolderLater"] = (folder) => {
    browser.renamingFolder = folder
    if (folder !== null) browser.ui.page.focus()
    browser.publish()
  }

  const createFolder: Folders["createFolder"] = (owner, parent, index, tabs) => {
    const folder = FolderId.make(randomUUID())
    const own = tabs.filter((id) => browser.tabs.get(id)?.profile === owner)
    const node = folderNode(folder, NEW_FOLDER_NAME, own.map(tabNode))
    changePinned(owner, (tree) => insertNode(withoutTabs(tree, own), parent, index, node), own)
    renameFolderLater(folder)
    return folder
  }

  const createFolderAt: Folders["createFolderAt"] = (target, dropped) => {
    const owner = browser.tabs.get(target)?.profile
    if (!owner || target === dropped || browser.tabs.get(dropped)?.profile !== owner) return
    const tree = withoutTabs(owner.pinnedTree, [dropped])
    const parent = parentOf(tree, target)
    if (parent === undefined) return
    const index = childrenOf(tree, parent)?.findIndex(({ id }) => id === target) ?? 0
    createFolder(owner, parent, index, [target, dropped])
  }

  const renameFolder: Folders["renameFolder"] = (folder, text) => {
    if (browser.renamingFolder === folder) browser.renamingFolder = null
    const name = cutName(text, FOLDER_NAME_MAX)
    if (name !== "") changeFolder(folder, (tree) => mapFolder(tree, folder, (node) => ({ ...node, name })))
    browser.publish()
  }

  const removeFolder: Folders["removeFolder"] = (folder, closeTabs) => {
    const owner = folderOwner(folder)
    const node = owner && findFolder(owner.pinnedTree, folder)
    if (!owner || !node) return
    if (closeTabs) browser.remove(tabsOf([node]), true)
    changePinned(owner, (tree) => (closeTabs ? removeNode(tree, folder).tree : dissolveFolder(tree, folder)))
    if (browser.renamingFolder !== null && !folderOwner(browser.renamingFolder)) renameFolderLater(null)
  }

  return {
    folderOwner,
    folderPath,
    movePinnedTab,
    moveFolder: (folder, parent, index) => changeFolder(folder, (tree) => moveNode(tree, folder, parent, index)),
    renameFolderLater,
    createFolder,
    createFolderAt,
    newFolder: () => void createFolder(browser.profile, null, 0, []),
    renameFolder,
    toggleFolderCollapsed: (folder) =>
      changeFolder(folder, (tree) => mapFolder(tree, folder, (node) => ({ ...node, collapsed: !node.collapsed }))),
    removeFolder,
  }
}
