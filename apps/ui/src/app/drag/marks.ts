/*
 * Decides which edge of a shown item carries the line for the coming drop. Both exported functions
 * first check that the slot belongs to their own list, then leave the choice to `markAt`.
 */
import type { FolderId } from "@ferrune/protocol"
import type { DropSlot } from "./model.ts"
import type { ListPlace } from "./slots.ts"

export type DropMark = "drop-before" | "drop-after" | "drop-onto" | "drop-into" | null

/**
 * Each place gets one mark: the item that starts there shows it before itself, and only the end of
 * the list, which no item starts at, is marked behind the last one. In a list of length 4, landing
 * 4 marks the item at index 3.
 */
const markAt = (landing: number | undefined, { index, size }: ListPlace, length: number): DropMark => {
  if (landing === index) return "drop-before"
  return landing === length && index + size === length ? "drop-after" : null
}

export const zoneMark = (
  slot: DropSlot | null,
  zone: "Favorite" | "Today",
  place: ListPlace,
  length: number,
): DropMark => markAt(slot?._tag === "Zone" && slot.zone === zone ? slot.index : undefined, place, length)

export const levelMark = (slot: DropSlot | null, folder: FolderId | null, place: ListPlace, length: number): DropMark =>
  markAt(slot?._tag === "Pinned" && slot.folder === folder ? slot.index : undefined, place, length)
