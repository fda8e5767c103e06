/*
 * Builds the context menu of a sidebar folder from its present state and shows it at the given
 * point. Nothing is shown if the folder or its owner can't be found.
 */
import { type FolderId, findFolder, tabsOf } from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import { action, inGroups } from "./menu-items.ts"

/** The menu of a folder in the sidebar. */
export const makeFolderMenu = (browser: Cores) => ({
  folderMenu: (id: FolderId, x: number, y: number) => {
    const owner = browser.tabs.folderOwner(id)
    const folder = owner && findFolder(owner.pinnedTree, id)
    if (!owner || !folder) return
    // The count words the delete item and enables it, so an empty folder can't be deleted that
    // way.
    const count = tabsOf(folder.children).length
    const addInside = () => {
      // Opens a collapsed folder before adding to it. The call is a toggle, so without the check
      // an open folder would be closed instead.
      if (folder.collapsed) browser.tabs.toggleFolderCollapsed(id)
      browser.tabs.createFolder(owner, id, 0, [])
    }
    const items = inGroups(
      [
        action("Rename Folder…", () => browser.tabs.renameFolderLater(id)),
        action(folder.collapsed ? "Expand Folder" : "Collapse Folder", () => browser.tabs.toggleFolderCollapsed(id)),
        action("New Folder Inside", addInside),
      ],
      [
        action("Remove Folder, Keep Tabs", () => browser.tabs.removeFolder(id, false)),
        action(
          count === 1 ? "Delete Folder and Its Tab" : `Delete Folder and Its ${count} Tabs`,
          () => browser.tabs.removeFolder(id, true),
          count > 0,
        ),
      ],
    )
    browser.overlays.showMenu("Folder", items, x, y)
  },
})
