/**
 * Describes the keyboard as a table and turns it into keys with a place and a size, in key widths
 * and rows. Each written row is walked from left to right, its widths summed into columns, and the
 * arrows are appended with places of their own. The key shapes and the legends both read the
 * resulting list, so a change here moves both together.
 */
type Align = "left" | "middle" | "right"

export interface Key {
  readonly label: string
  /** In key widths and rows. */
  readonly column: number
  readonly row: number
  readonly width: number
  readonly height: number
  readonly align: Align
}

type Written = string | readonly [label: string, width: number, align?: Align]

/**
 * The first five rows add up to exactly this, as in 1.75 + 11 + 1.75 for the "caps lock" row; a
 * row with another sum would miss the well's right edge.
 */
export const KEY_COLUMNS = 14.5
export const KEY_ROWS = 6

const FUNCTION_KEYS = Array.from({ length: 12 }, (_, index) => `F${index + 1}`)

const ROWS: ReadonlyArray<ReadonlyArray<Written>> = [
  [["esc", 1.5, "left"], ...FUNCTION_KEYS, ""],
  ["`", ..."1234567890-=", ["delete", 1.5, "right"]],
  [["tab", 1.5, "left"], ..."QWERTYUIOP[]\\"],
  [["caps lock", 1.75, "left"], ..."ASDFGHJKL;'", ["return", 1.75, "right"]],
  [["shift", 2.25, "left"], ..."ZXCVBNM,./", ["shift", 2.25, "right"]],
  [
    ["fn", 1, "left"],
    ["control", 1, "left"],
    ["option", 1, "left"],
    ["command", 1.25, "left"],
    ["", 5],
    ["command", 1.25, "left"],
    ["option", 1, "left"],
  ],
]

/**
 * The last written row ends at 11.5, which leaves three widths for these half-height keys.
 */
const ARROWS: ReadonlyArray<readonly [label: string, column: number, row: number]> = [
  ["◀", 11.5, 5.5],
  ["▲", 12.5, 5],
  ["▼", 12.5, 5.5],
  ["▶", 13.5, 5.5],
]

/**
 * `flatMap` passes the index as the row, so the order of `ROWS` is the order on the deck.
 */
const keysOf = (written: ReadonlyArray<Written>, row: number): ReadonlyArray<Key> => {
  let column = 0
  return written.map((key) => {
    const [label, width, align = "middle"] = typeof key === "string" ? ([key, 1] as const) : key
    // Widened first, then taken back for the left edge: "tab" gets 0 and the Q after it 1.5.
    column += width
    return { label, column: column - width, row, width, height: 1, align }
  })
}

export const KEYS: ReadonlyArray<Key> = [
  ...ROWS.flatMap(keysOf),
  ...ARROWS.map(([label, column, row]): Key => ({ label, column, row, width: 1, height: 0.5, align: "middle" })),
]

/** Words and function keys are written small; the letter F is none of them. */
export const isSmallLabel = ({ label, align, height }: Key): boolean =>
  (label.length > 1 && align !== "middle") || /^F\d+$/.test(label) || height < 1
