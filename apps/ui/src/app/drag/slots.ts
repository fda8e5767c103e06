/*
 * Turns the pointer's height within a row, from 0 at the top to 1 at the foot, into the slot where
 * a drop would land, and compares such slots. A place behind an item is its index plus its size,
 * so a split row is stepped over whole.
 */
import type { FolderId, TabId } from "@ferrune/protocol"
import type { DragItem, DropSlot } from "./model.ts"

/**
 * Slots are built anew for each event, so they are compared by content. The tag or zone comes
 * first to keep different kinds apart.
 */
const slotKey = (slot: DropSlot): string => {
  switch (slot._tag) {
    case "Zone":
      return `${slot.zone} ${slot.index}`
    case "Pinned":
      return `Pinned ${slot.index} ${slot.folder ?? ""}`
    case "Onto":
      return `Onto ${slot.tab}`
    case "Into":
      return `Into ${slot.folder}`
  }
}

export const sameSlot = (one: DropSlot | null, other: DropSlot | null): boolean =>
  one === other || (one !== null && other !== null && slotKey(one) === slotKey(other))

/** A place in a list: the item at `index` takes `size` tabs' room, more than one for a split row. */
export type ListPlace = { readonly index: number; readonly size: number }

export const zoneSlot = (zone: "Favorite" | "Today", { index, size }: ListPlace, part: number): DropSlot => ({
  _tag: "Zone",
  zone,
  index: part < 0.5 ? index : index + size,
})

type LevelPlace = ListPlace & { readonly folder: FolderId | null }

export const pinnedSlot = ({ folder, index, size }: LevelPlace, part: number): DropSlot => ({
  _tag: "Pinned",
  folder,
  index: part < 0.5 ? index : index + size,
})

/** The middle of another tab makes a folder of both. */
export const pinnedTabSlot = (tab: TabId, place: LevelPlace, dragging: DragItem | null, part: number): DropSlot => {
  // A dragged folder can't be joined with a tab, nor a tab with itself. Without this the row's
  // middle would offer a drop that stands for no command.
  const apart = dragging?._tag !== "Tab" || dragging.id === tab
  return apart || part < 0.25 || part > 0.75 ? pinnedSlot(place, part) : { _tag: "Onto", tab }
}

export const folderHeaderSlot = (id: FolderId, collapsed: boolean, place: LevelPlace, part: number): DropSlot => {
  // The first item has no row above it whose lower part offers the same place, so it gives more
  // room to the place before it.
  if (part < (place.index === 0 ? 1 / 2 : 1 / 3)) return pinnedSlot(place, 0)
  // An open folder shows its contents right below its header, so the place behind the folder isn't
  // at the header's foot. Part 1 picks the lower half in `pinnedSlot`, which gives index plus
  // size.
  if (collapsed && part > 3 / 4) return pinnedSlot(place, 1)
  return { _tag: "Into", folder: id }
}
