/*
 * Works out where the user is in a nested menu, and what a key or the pointer does to that place,
 * without touching the page. A cursor is a path of row indices through the open submenus plus the
 * highlighted row at the end of it. Key presses yield a step that moves the cursor, chooses a row
 * or dismisses the menu, while the pointer yields a new cursor directly. The functions change
 * nothing in place, so the caller has to keep the cursor it gets back.
 */
import type { MenuEntry } from "@ferrune/protocol"

type Rows = ReadonlyArray<MenuEntry>

/** Where the user is in a menu. */
export type MenuCursor = {
  /** The rows whose submenus are open, outermost first. */
  readonly trail: ReadonlyArray<number>
  /** The highlighted row of the deepest open level. */
  readonly highlighted: number | null
}
export const MENU_START: MenuCursor = { trail: [], highlighted: null }

type MenuStep =
  | { readonly _tag: "Move"; readonly cursor: MenuCursor }
  | { readonly _tag: "Choose"; readonly id: number }
  | { readonly _tag: "Dismiss" }

export const MENU_KEYS: ReadonlySet<string> = new Set([
  "ArrowUp",
  "ArrowDown",
  "ArrowLeft",
  "ArrowRight",
  "Enter",
  " ",
  "Escape",
  "Home",
  "End",
  // It stays in the menu.
  "Tab",
])

/** The rows of the submenu that the trail leads to. */
const menuRows = (items: Rows, trail: ReadonlyArray<number>): Rows =>
  trail.reduce<Rows>((rows, index) => {
    // An index that no longer names a submenu gives an empty level instead of an error, and the
    // levels below it stay empty too.
    const row = rows[index]
    return row?._tag === "Submenu" ? row.items : []
  }, items)

const isSelectable = (row: MenuEntry | undefined): boolean =>
  (row?._tag === "Action" || row?._tag === "Submenu") && row.enabled

/** The next row in a direction that can be chosen, round the ends. */
const stepSelectable = (rows: Rows, current: number | null, direction: 1 | -1): number | null => {
  // Holds row indices, not rows: a header, a disabled action, an action and a submenu give [2, 3].
  const selectable = rows.flatMap((row, index) => (isSelectable(row) ? [index] : []))
  const at = current === null ? -1 : selectable.indexOf(current)
  // Without a current row, stepping back has to start from 0: with three rows (0 - 1 + 3) % 3 is
  // 2, the last one, where -1 would give 1. Stepping forward from -1 gives 0, the first.
  const from = at === -1 && direction === -1 ? 0 : at
  // With no selectable row the remainder is NaN, the lookup finds nothing and the answer is null.
  return selectable[(from + direction + selectable.length) % selectable.length] ?? null
}

/** Where the pointer leads: what lies deeper closes, the submenu of the row itself opens. */
export const cursorAt = (items: Rows, { trail }: MenuCursor, level: number, index: number): MenuCursor => {
  // Cutting the trail at the pointer's level is what closes the deeper submenus. With trail [4,
  // 1], level 1 keeps [4].
  const outer = trail.slice(0, level)
  const row = menuRows(items, outer)[index]
  if (!isSelectable(row)) return { trail: outer, highlighted: null }
  return row?._tag === "Submenu"
    ? { trail: [...outer, index], highlighted: null }
    : { trail: outer, highlighted: index }
}

/**
 * Above the deepest level the highlighted row is the one whose submenu is open, which the trail
 * holds. A level beyond the trail has none.
 */
export const isHighlighted = ({ trail, highlighted }: MenuCursor, level: number, index: number): boolean =>
  level === trail.length ? highlighted === index : trail[level] === index

/**
 * The row that opened the submenu becomes the highlighted one again.
 */
const back = ({ trail }: MenuCursor): MenuCursor => ({ trail: trail.slice(0, -1), highlighted: trail.at(-1) ?? null })

const enter = (items: Rows, cursor: MenuCursor): MenuStep => {
  const { trail, highlighted } = cursor
  const row = highlighted === null ? undefined : menuRows(items, trail)[highlighted]
  // Nothing highlighted, or a row that cannot be chosen, leaves the cursor as it is.
  if (highlighted === null || !isSelectable(row)) return { _tag: "Move", cursor }
  if (row?._tag === "Action") return { _tag: "Choose", id: row.id }
  const deeper = [...trail, highlighted]
  return {
    _tag: "Move",
    cursor: { trail: deeper, highlighted: stepSelectable(menuRows(items, deeper), null, 1) },
  }
}

export const menuKeyStep = (items: Rows, cursor: MenuCursor, key: string): MenuStep => {
  const highlight = (from: number | null, direction: 1 | -1): MenuStep => ({
    _tag: "Move",
    cursor: { ...cursor, highlighted: stepSelectable(menuRows(items, cursor.trail), from, direction) },
  })
  const stay: MenuStep = { _tag: "Move", cursor }
  const isDeep = cursor.trail.length > 0
  switch (key) {
    case "ArrowDown":
      return highlight(cursor.highlighted, 1)
    case "ArrowUp":
      return highlight(cursor.highlighted, -1)
    case "Home":
      return highlight(null, 1)
    case "End":
      return highlight(null, -1)
    case "Enter":
    case " ":
      return enter(items, cursor)
    case "ArrowRight": {
      const step = enter(items, cursor)
      // The right arrow opens submenus but must never run an action.
      return step._tag === "Choose" ? stay : step
    }
    case "ArrowLeft":
      return isDeep ? { _tag: "Move", cursor: back(cursor) } : stay
    case "Escape":
      return isDeep ? { _tag: "Move", cursor: back(cursor) } : { _tag: "Dismiss" }
    default:
      return stay
  }
}
