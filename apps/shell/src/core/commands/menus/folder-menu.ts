import { findFolder, tabsOf } from "@ferrune/protocol"
import type { BrowserContext } from "../../context.ts"
import type { CommandOperations } from "../../operations.ts"
import { action, inGroups } from "./menu-items.ts"

/** The menu of a folder in the sidebar. */
export const makeFolderMenu = (browser: BrowserContext): Pick<CommandOperations, "folderMenu"> => ({
  folderMenu: (id, x, y) => {
    const owner = browser.folderOwner(id)
    const folder = owner && findFolder(owner.pinnedTree, id)
    if (!owner || !folder) return
    const count = tabsOf(folder.children).length
    const addInside = () => {
      if (folder.collapsed) browser.toggleFolderCollapsed(id)
      browser.createFolder(owner, id, 0, [])
    }
    const items = inGroups(
      [
        action("Rename Folder…", () => browser.renameFolderLater(id)),
        action(folder.collapsed ? "Expand Folder" : "Collapse Folder", () => browser.toggleFolderCollapsed(id)),
        action("New Folder Inside", addInside),
      ],
      [
        action("Remove Folder, Keep Tabs", () => browser.removeFolder(id, false)),
        action(
          count === 1 ? "Delete Folder and Its Tab" : `Delete Folder and Its ${count} Tabs`,
          () => browser.removeFolder(id, true),
          count > 0,
        ),
      ],
    )
    browser.overlays.showMenu("Folder", items, x, y)
  },
})
