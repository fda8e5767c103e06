/*
 * Draws the tree of pinned tabs and folders as nested lists. `levelRows` handles one level and
 * reaches deeper ones through `folderRow`, which calls it again for the children. All levels move
 * the one ruler in the context, and the ruler decides which rows are near enough to draw, so rows
 * must be taken in the order in which they stand on the screen. Folders are therefore handed on as
 * functions and drawn only when their turn comes.
 */
import type { FolderId, Tab } from "@ferrune/protocol"
import type { VNode } from "preact"
import { classList } from "../class-list.ts"
import { dropTarget } from "../drag/drag-and-drop.ts"
import { type DropMark, levelMark } from "../drag/marks.ts"
import { FolderHeader } from "./folder-row.tsx"
import { type ListedTab, type ListRow, rowLister, rowSize } from "./list-rows.ts"
import { type Branch, nearRows, takeRow } from "./near-rows.tsx"
import type { PinnedItem } from "./pinned-tree.ts"
import type { RowContext } from "./row-context.ts"
import { listRow } from "./split-row.tsx"

/**
 * `length` counts the items of the level, not its rows: a split makes one row of several tabs.
 */
type Level = { readonly folder: FolderId | null; readonly length: number }
type PlacedTab = ListedTab & { readonly level: Level }
type FolderItem = Extract<PinnedItem, { readonly _tag: "Folder" }>

const placedRows = (rows: ReadonlyArray<ListRow | Branch | null>, { folder, length }: Level, context: RowContext) =>
  nearRows(rows, context, (row, standing) => {
    const { dropSlot } = context
    // A drop onto a row is known by the row's first tab and goes before a mark between rows. A
    // split of two tabs at index 3 is passed on as index 3, size 2.
    const mark =
      dropSlot?._tag === "Onto" && dropSlot.tab === row.first.id
        ? "drop-onto"
        : levelMark(dropSlot, folder, { index: row.index, size: rowSize(row) }, length)
    return listRow(row, { index: row.index, folder, mark, ...standing }, context)
  })

/**
 * Flattens a folder at any depth, but each tab keeps the index and level of the folder it lies in
 * directly. With tab a and a folder of b and c inside, c comes third in the result, yet has index
 * 1 and length 2.
 */
const tabsWithin = (items: ReadonlyArray<PinnedItem>, folder: FolderId): ReadonlyArray<PlacedTab> =>
  items.flatMap((item, index) =>
    item._tag === "Tab"
      ? { tab: item.tab, index, level: { folder, length: items.length } }
      : tabsWithin(item.children, item.id),
  )

/** The active tab stays in sight when the folder around it is folded. */
const activeRow = ({ id, children }: FolderItem, context: RowContext) => {
  const inside = tabsWithin(children, id)
  const active = inside.find(({ tab }) => tab.id === context.activeTabId)
  if (active === undefined) return null
  // Gets all the tabs inside, not just the active one, so that an active tab in a split is shown
  // with its partners.
  const rowOf = rowLister(
    inside.map(({ tab }): Tab => tab),
    context.splits,
  )
  // As the only row of its list it is drawn even when far out of sight.
  return <ul class="still-shown">{placedRows([rowOf(active)], active.level, context)}</ul>
}

/** The rows of a folded folder take no room; those that opening it would show are drawn. */
const folded = (context: RowContext): RowContext => ({
  ...context,
  activeTabId: null,
  dropSlot: null,
  renaming: null,
  renamingTab: null,
  named: false,
  ruler: { ...context.ruler },
})

const emptyRow = (id: FolderId, context: RowContext) => {
  // The row is drawn in any case; this call only moves the ruler, so that what follows is measured
  // from the right height.
  takeRow(context)
  return (
    <li class="row empty" {...dropTarget("tabs and folders", () => ({ _tag: "Into", folder: id }), context.send)}>
      <span class="label">Empty</span>
    </li>
  )
}

const headerMark = (id: FolderId, level: Level, index: number, { dropSlot }: RowContext): DropMark =>
  dropSlot?._tag === "Into" && dropSlot.folder === id
    ? "drop-into"
    : levelMark(dropSlot, level.folder, { index, size: 1 }, level.length)

/**
 * A folder being named shows the typed text, or its present name until something is typed. An
 * emptied field stays empty, since `??` replaces only null.
 */
const folderRow = (item: FolderItem, level: Level, index: number, context: RowContext) => {
  const { id, folder, children } = item
  const { collapsed } = folder
  // Must come before `folded` copies the ruler, so that the children are measured from below the
  // header. From 68 the header moves the ruler to 102; three tabs in an open folder move it on to
  // 204, while in a folded one they move only the copy and the next item starts at 102.
  takeRow(context)
  // With the active tab cleared inside, only the row under a folded folder is drawn as the active
  // one.
  const inside = collapsed ? folded(context) : context
  return (
    <li key={id} class={classList({ collapsed }, "folder")}>
      <FolderHeader
        folder={folder}
        parent={level.folder}
        index={index}
        mark={headerMark(id, level, index, context)}
        dragged={context.dragging?.id === id}
        named={context.named}
        naming={id === context.renaming ? (context.folderName ?? folder.name) : null}
        send={context.send}
      />
      <div class="folder-body" inert={collapsed}>
        <ul>{children.length === 0 ? emptyRow(id, inside) : levelRows(children, id, inside)}</ul>
      </div>
      {collapsed ? activeRow(item, context) : null}
    </li>
  )
}

const levelRows = (
  items: ReadonlyArray<PinnedItem>,
  folder: FolderId | null,
  context: RowContext,
): ReadonlyArray<VNode> => {
  const level = { folder, length: items.length }
  // Knows only the tabs directly in this level; a split that reaches into another folder isn't
  // joined here.
  const rowOf = rowLister(
    items.flatMap((item) => (item._tag === "Tab" ? item.tab : [])),
    context.splits,
  )
  // The index is the one among all items, folders included, as drops need it. Tabs already shown
  // in an earlier split row give null, which `nearRows` drops.
  const rows = items.map((item, index) =>
    item._tag === "Folder" ? () => folderRow(item, level, index, context) : rowOf({ tab: item.tab, index }),
  )
  return placedRows(rows, level, context)
}

export const pinnedList = (tree: ReadonlyArray<PinnedItem>, context: RowContext) => levelRows(tree, null, context)
