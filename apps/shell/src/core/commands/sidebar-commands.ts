/*
 * Hands what is done in the sidebar to `browser.tabs`, and the dragging of its edge to
 * `browser.window`. The handlers keep no state: they unpack a command and pass its fields on as
 * arguments.
 */
import type { Cores } from "../cores.ts"
import type { Handlers } from "./handlers.ts"

/** The order of the sidebar: zones, folders, groups, splits and names. */
export const sidebarCommands = (browser: Cores) =>
  ({
    MoveTab: ({ id, zone, index }) => browser.tabs.move(id, zone, index),
    MovePinnedTab: ({ id, folder, index }) => browser.tabs.movePinned(id, folder, index),
    MoveFolder: ({ id, parent, index }) => browser.tabs.moveFolder(id, parent, index),
    CreateFolder: ({ at, add }) => browser.tabs.createFolderAt(at, add),
    ToggleFolderCollapsed: ({ id }) => browser.tabs.toggleFolderCollapsed(id),
    RenameFolder: ({ id, name }) => browser.tabs.renameFolder(id, name),
    EditFolderName: ({ id }) => {
      // An id for which no owner is found starts no renaming, whereas EditTabName passes its id on
      // unchecked.
      if (browser.tabs.folderOwner(id)) browser.tabs.renameFolderLater(id)
    },
    RenameTab: ({ id, name }) => browser.tabs.rename(id, name),
    EditTabName: ({ id }) => browser.tabs.renameLater(id),
    ToggleGroupCollapsed: ({ id }) => browser.tabs.toggleGroupCollapsed(id),
    // The `true` is the argument that operations.ts calls `reopenable`; the command itself has no
    // say in it.
    CloseGroup: ({ id }) => browser.tabs.closeGroup(id, true),
    BeganTabDrag: ({ id }) => browser.tabs.beginDrag(id),
    EndedTabDrag: () => browser.tabs.endDrag(),
    SplitWithTab: ({ id, side }) => browser.tabs.splitWith(id, side),
    SplitWithNewTab: ({ input }) => browser.tabs.splitWithNew(input),
    ResizeSplit: ({ id, sizes }) => browser.tabs.resizeSplit(id, sizes),
    BeginSidebarResize: () => browser.window.beginResize(),
    ResizeSidebar: ({ width }) => browser.window.resize(width),
    EndSidebarResize: () => browser.window.endResize(),
  }) satisfies Partial<Handlers>
