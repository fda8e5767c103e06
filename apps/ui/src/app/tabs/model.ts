import type { FolderId, ProfileId, TabId } from "@ferrune/protocol"

/** The visible part of a tab list with a margin, in pixels from the list's top, and the row that has the keyboard. */
export type Sight = { readonly top: number; readonly bottom: number; readonly focused: string | null }

/** Fills a window until the list is measured. */
export const firstSight: Sight = { top: 0, bottom: 1500, focused: null }

export type TabsModel = {
  /** Rows outside a profile's sight aren't drawn; the few that must be don't move in a transition. */
  readonly sights: Readonly<Partial<Record<ProfileId, Sight>>>
  /** The tab shown as active before the main process says so, and the one that was active before. */
  readonly selecting: { readonly id: TabId; readonly from: TabId | null } | null
  readonly renaming: FolderId | null
  /** Null until the user types. */
  readonly folderName: string | null
  /** The folder whose new name was just sent; a state that still asks for it must not begin anew. */
  readonly renamed: FolderId | null
  readonly renamingTab: TabId | null
  readonly tabName: string | null
  /** Shown until then. A page that wakes changes its title, and with another text the selection would go. */
  readonly firstTabName: string | null
  readonly renamedTab: TabId | null
}

export const tabs: TabsModel = {
  sights: {},
  selecting: null,
  renaming: null,
  folderName: null,
  renamed: null,
  renamingTab: null,
  tabName: null,
  firstTabName: null,
  renamedTab: null,
}
