/*
 * The messages of a drag from its start to its end. `Dropped` carries its own item and slot, so it
 * doesn't rely on the last `DraggedOver`.
 */
import type { FolderId, TabId } from "@ferrune/protocol"
import type { DragItem, DropSlot } from "./model.ts"

export type Dropped = { readonly _tag: "Dropped"; readonly item: DragItem; readonly slot: DropSlot }

export type DragMessage =
  | { readonly _tag: "StartedDraggingTab"; readonly id: TabId }
  | { readonly _tag: "StartedDraggingFolder"; readonly id: FolderId }
  | { readonly _tag: "EndedDragging" }
  | { readonly _tag: "DraggedOver"; readonly slot: DropSlot | null }
  | Dropped
