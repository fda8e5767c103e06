import type { BrowserContext } from "../context.ts"
import type { Handlers } from "./handlers.ts"

/** The order of the sidebar: zones, folders, groups, splits and names. */
export const sidebarCommands = (browser: BrowserContext) =>
  ({
    MoveTab: ({ id, zone, index }) => browser.move(id, zone, index),
    MovePinnedTab: ({ id, folder, index }) => browser.movePinnedTab(id, folder, index),
    MoveFolder: ({ id, parent, index }) => browser.moveFolder(id, parent, index),
    CreateFolder: ({ at, add }) => browser.createFolderAt(at, add),
    ToggleFolderCollapsed: ({ id }) => browser.toggleFolderCollapsed(id),
    RenameFolder: ({ id, name }) => browser.renameFolder(id, name),
    EditFolderName: ({ id }) => {
      if (browser.folderOwner(id)) browser.renameFolderLater(id)
    },
    RenameTab: ({ id, name }) => browser.renameTab(id, name),
    EditTabName: ({ id }) => browser.renameTabLater(id),
    ToggleGroupCollapsed: ({ id }) => browser.toggleGroupCollapsed(id),
    CloseGroup: ({ id }) => browser.closeGroup(id, true),
    BeganTabDrag: ({ id }) => browser.beginTabDrag(id),
    EndedTabDrag: () => browser.endTabDrag(),
    SplitWithTab: ({ id, side }) => browser.splitWithTab(id, side),
    SplitWithNewTab: ({ input }) => browser.splitWithNewTab(input),
    ResizeSplit: ({ id, sizes }) => browser.resizeSplit(id, sizes),
    BeginSidebarResize: () => browser.beginResize(),
    ResizeSidebar: ({ width }) => browser.resize(width),
    EndSidebarResize: () => browser.endResize(),
  }) satisfies Partial<Handlers>
