import type { MenuEntry, OpenMenu } from "@ferrune/protocol"

/** One column of rows: the menu itself or an open submenu. */
export type MenuPanel = {
  readonly level: number
  readonly rows: ReadonlyArray<MenuEntry>
  readonly left: number
  readonly top: number
}

// These are the sizes that the style sheet draws; panels are placed before they exist.
const WIDTH = 248
const INSET = 5
const ROW_HEIGHTS: Readonly<Record<MenuEntry["_tag"], number>> = { Action: 28, Submenu: 28, Header: 26, Separator: 9 }

/** Stays free at the edges of the window. */
const MARGIN = 8
const OVERLAP = 4

const heightOf = (rows: ReadonlyArray<MenuEntry>): number => rows.reduce((sum, { _tag }) => sum + ROW_HEIGHTS[_tag], 0)

/** Places the menu at its point and each submenu beside its row, all inside the window. */
export const menuPanels = (
  { x, y, viewport, items }: Pick<OpenMenu, "x" | "y" | "viewport" | "items">,
  trail: ReadonlyArray<number>,
): ReadonlyArray<MenuPanel> => {
  const leftOf = (wanted: number, otherwise: number): number =>
    wanted + WIDTH <= viewport.width - MARGIN ? wanted : Math.max(MARGIN, otherwise)
  const topOf = (wanted: number, rows: ReadonlyArray<MenuEntry>): number =>
    Math.max(MARGIN, Math.min(wanted, viewport.height - MARGIN - heightOf(rows) - 2 * INSET))

  const root: MenuPanel = { level: 0, rows: items, left: leftOf(x, x - WIDTH), top: topOf(y, items) }
  const panels = [root]
  let parent = root
  for (const index of trail) {
    const row = parent.rows[index]
    if (row?._tag !== "Submenu") break
    parent = {
      level: parent.level + 1,
      rows: row.items,
      left: leftOf(parent.left + WIDTH - OVERLAP, parent.left - WIDTH + OVERLAP),
      top: topOf(parent.top + heightOf(parent.rows.slice(0, index)), row.items),
    }
    panels.push(parent)
  }
  return panels
}
