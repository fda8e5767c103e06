import { tabLabel } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import type { FolderId, Split, Tab, TabId } from "@ferrune/protocol"
import type { DragItem, DropSlot } from "../drag/model.ts"
import type { Message } from "../message.ts"
import type { Sight } from "./model.ts"
import type { Ruler } from "./near-rows.tsx"

/** What the rows of one profile show besides their own records. A pane that isn't active knows of no gesture. */
export type RowContext = {
  readonly activeTabId: TabId | null
  readonly splits: ReadonlyArray<Split>
  readonly driving: ReadonlyArray<TabId>
  readonly dragging: DragItem | null
  readonly dropSlot: DropSlot | null
  readonly renaming: FolderId | null
  readonly folderName: string | null
  readonly renamingTab: TabId | null
  readonly tabName: string | null
  /** Whether rows in sight move on their own when the list is rearranged. */
  readonly named: boolean
  readonly sight: Sight
  readonly ruler: Ruler
  readonly send: Send<Message>
}

/** What the name field of a tab holds; null unless it is being renamed. */
export const namingOf = (tab: Tab, { renamingTab, tabName }: RowContext): string | null =>
  tab.id === renamingTab ? (tabName ?? tabLabel(tab)) : null
