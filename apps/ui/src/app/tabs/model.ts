import type { FolderId, TabId } from "@ferrune/protocol"

export type TabsModel = {
  /** Tabs of the shown profile that are scrolled out of view: their rows don't move in a transition. */
  readonly offScreen: ReadonlyArray<string>
  /** The tab shown as active before the main process says so, and the one that was active before. */
  readonly selecting: { readonly id: TabId; readonly from: TabId | null } | null
  readonly renaming: FolderId | null
  /** Null until the user types. */
  readonly folderName: string | null
  /** The folder whose new name was just sent; a state that still asks for it must not begin anew. */
  readonly renamed: FolderId | null
  readonly renamingTab: TabId | null
  readonly tabName: string | null
  readonly renamedTab: TabId | null
}

export const tabs: TabsModel = {
  offScreen: [],
  selecting: null,
  renaming: null,
  folderName: null,
  renamed: null,
  renamingTab: null,
  tabName: null,
  renamedTab: null,
}
