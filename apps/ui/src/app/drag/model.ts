import type { FolderId, TabId } from "@ferrune/protocol"

export type DragItem = { readonly _tag: "Tab"; readonly id: TabId } | { readonly _tag: "Folder"; readonly id: FolderId }

/** Where what is dragged would land. Indexes count the items as they are shown, the dragged one included. */
export type DropSlot =
  | { readonly _tag: "Zone"; readonly zone: "Favorite" | "Today"; readonly index: number }
  | { readonly _tag: "Pinned"; readonly folder: FolderId | null; readonly index: number }
  | { readonly _tag: "Onto"; readonly tab: TabId }
  | { readonly _tag: "Into"; readonly folder: FolderId }

export type DragModel = {
  readonly dragging: DragItem | null
  readonly dropSlot: DropSlot | null
}

export const noDrag: DragModel = { dragging: null, dropSlot: null }
