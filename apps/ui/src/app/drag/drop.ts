/*
 * Turns the end of a drag into at most one command for the shell. `dropCommand` picks the kind of
 * command by the slot; for places in a list, `moveIndex` first turns the shown index into one that
 * leaves out what moves. Nothing is changed here: the state is only read.
 */
import { type BrowserState, type FolderId, type ShellCommand, splitTabsOf, type TabId } from "@ferrune/protocol"
import { levelItems, pinnedTreeOf } from "../tabs/pinned-tree.ts"
import type { DragItem, DropSlot } from "./model.ts"

/** The tab with its split partners, or the folder alone. */
const movingWith = (state: BrowserState, { id, _tag }: DragItem): ReadonlySet<string> =>
  new Set<string>(_tag === "Tab" ? [id, ...splitTabsOf(state, { id })] : [id])

/** The index among what stays, or nothing when the items already stand there. */
const moveIndex = (ids: ReadonlyArray<string>, moving: ReadonlySet<string>, index: number): number | undefined => {
  // Items that move leave their places first, so those before the slot must not count. In p, f, q
  // with p moving to slot 2, only f remains before it, which gives 1.
  const target = ids.slice(0, index).filter((id) => !moving.has(id)).length
  // Compares with the first moving item, which is where a split starts. In a list that holds none
  // of them `findIndex` gives -1, which no target equals, so a move from elsewhere is kept.
  return ids.findIndex((id) => moving.has(id)) === target ? undefined : target
}

const moveToZone = (
  state: BrowserState,
  id: TabId,
  { zone, index }: Extract<DropSlot, { _tag: "Zone" }>,
): ShellCommand | undefined => {
  const ids = state.tabs.filter((tab) => tab.zone === zone).map((tab) => tab.id)
  // A tab goes to the favourites alone, while elsewhere its split partners count as moving with
  // it.
  const moving = zone === "Favorite" ? new Set([id]) : movingWith(state, { _tag: "Tab", id })
  const target = moveIndex(ids, moving, index)
  return target === undefined ? undefined : { _tag: "MoveTab", id, zone, index: target }
}

const moveToLevel = (item: DragItem, folder: FolderId | null, index: number): ShellCommand =>
  item._tag === "Tab"
    ? { _tag: "MovePinnedTab", id: item.id, folder, index }
    : { _tag: "MoveFolder", id: item.id, parent: folder, index }

/** The one command that a drop stands for, or nothing when it changes nothing. */
export const dropCommand = (state: BrowserState, item: DragItem, slot: DropSlot): ShellCommand | undefined => {
  switch (slot._tag) {
    case "Zone":
      return item._tag === "Tab" ? moveToZone(state, item.id, slot) : undefined
    case "Pinned": {
      const level = levelItems(pinnedTreeOf(state), slot.folder).map(({ id }) => id)
      const index = moveIndex(level, movingWith(state, item), slot.index)
      return index === undefined ? undefined : moveToLevel(item, slot.folder, index)
    }
    case "Onto":
      return item._tag === "Tab" && item.id !== slot.tab
        ? { _tag: "CreateFolder", at: slot.tab, add: item.id }
        : undefined
    case "Into":
      // What is dropped into a folder lands at its top, before what is there.
      return item.id === slot.folder ? undefined : moveToLevel(item, slot.folder, 0)
  }
}
