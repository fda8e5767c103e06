import type { FolderId, Tab } from "@ferrune/protocol"
import { classList } from "../class-list.ts"
import { dropTarget } from "../drag/drag-and-drop.ts"
import { type DropMark, levelMark } from "../drag/marks.ts"
import { FolderHeader } from "./folder-row.tsx"
import { type ListedTab, type ListRow, rowLister, rowSize } from "./list-rows.ts"
import type { PinnedItem } from "./pinned-tree.ts"
import type { RowContext } from "./row-context.ts"
import { listRow } from "./split-row.tsx"

type Level = { readonly folder: FolderId | null; readonly length: number }
type PlacedTab = ListedTab & { readonly level: Level }
type FolderItem = Extract<PinnedItem, { readonly _tag: "Folder" }>

const placedRow = (row: ListRow, { folder, length }: Level, context: RowContext) => {
  const { dropSlot } = context
  const mark =
    dropSlot?._tag === "Onto" && dropSlot.tab === row.first.id
      ? "drop-onto"
      : levelMark(dropSlot, folder, { index: row.index, size: rowSize(row) }, length)
  return listRow(row, { index: row.index, folder, mark }, context)
}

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
  const rowsOf = rowLister(
    inside.map(({ tab }): Tab => tab),
    context.splits,
  )
  return <ul class="still-shown">{rowsOf([active]).map((row) => placedRow(row, active.level, context))}</ul>
}

const folded = (context: RowContext): RowContext => ({
  ...context,
  activeTabId: null,
  dropSlot: null,
  renaming: null,
  renamingTab: null,
  named: () => false,
})

const emptyRow = (id: FolderId, { send }: RowContext) => (
  <li class="row empty" {...dropTarget("tabs and folders", () => ({ _tag: "Into", folder: id }), send)}>
    <span class="label">Empty</span>
  </li>
)

const headerMark = (id: FolderId, level: Level, index: number, { dropSlot }: RowContext): DropMark =>
  dropSlot?._tag === "Into" && dropSlot.folder === id
    ? "drop-into"
    : levelMark(dropSlot, level.folder, { index, size: 1 }, level.length)

const folderRow = (item: FolderItem, level: Level, index: number, context: RowContext) => {
  const { id, folder, children } = item
  const { collapsed } = folder
  return (
    <li key={id} class={classList({ collapsed }, "folder")}>
      <FolderHeader
        folder={folder}
        parent={level.folder}
        index={index}
        mark={headerMark(id, level, index, context)}
        dragged={context.dragging?.id === id}
        named={context.named(id)}
        naming={id === context.renaming ? (context.folderName ?? folder.name) : null}
        send={context.send}
      />
      <div class="folder-body" inert={collapsed}>
        <ul>
          {children.length === 0
            ? emptyRow(id, context)
            : levelRows(children, id, collapsed ? folded(context) : context)}
        </ul>
      </div>
      {collapsed ? activeRow(item, context) : null}
    </li>
  )
}

const levelRows = (items: ReadonlyArray<PinnedItem>, folder: FolderId | null, context: RowContext) => {
  const level = { folder, length: items.length }
  const rowsOf = rowLister(
    items.flatMap((item) => (item._tag === "Tab" ? item.tab : [])),
    context.splits,
  )
  return items.flatMap((item, index) =>
    item._tag === "Folder"
      ? folderRow(item, level, index, context)
      : rowsOf([{ tab: item.tab, index }]).map((row) => placedRow(row, level, context)),
  )
}

export const pinnedList = (tree: ReadonlyArray<PinnedItem>, context: RowContext) => levelRows(tree, null, context)
