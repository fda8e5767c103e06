/*
 * Checks the menu's cursor rules and the placement of its panels on one small menu, as pure
 * functions with no page involved. The expected numbers are row indices, action ids or pixels,
 * depending on the test.
 */
import type { MenuEntry } from "@ferrune/protocol"
import { describe, expect, test } from "vitest"
import { cursorAt, MENU_START, menuKeyStep } from "./cursor.ts"
import { menuPanels } from "./panels.ts"

const action = (id: number, enabled = true): MenuEntry => ({
  _tag: "Action",
  id,
  label: `Action ${id}`,
  enabled,
  checked: null,
})

/**
 * Only the rows at 2 and 4 can be chosen at the top level, and only the row at 1 inside the
 * submenu. The disabled rows come first in their level or last, so that Home, End and wrapping
 * have something to skip.
 */
const items: ReadonlyArray<MenuEntry> = [
  { _tag: "Header", label: "Tab" },
  action(1, false),
  action(2),
  { _tag: "Separator" },
  { _tag: "Submenu", label: "Move", enabled: true, items: [action(3, false), action(4)] },
  { _tag: "Submenu", label: "Nothing", enabled: false, items: [action(5)] },
]

// Where the keys lead: the rows of the open submenus and then the highlighted one, or what they do.
test.each([
  [["ArrowDown"], [2]],
  [["ArrowDown", "ArrowDown", "ArrowDown"], [2]],
  [["ArrowUp"], [4]],
  [["End", "Home"], [2]],
  [
    ["End", "Enter"],
    [4, 1],
  ],
  [
    ["End", "ArrowRight", "ArrowRight"],
    [4, 1],
  ],
  [["End", " ", "Escape"], [4]],
  [["End", " ", "ArrowLeft", "ArrowLeft"], [4]],
  [["Home", "Enter"], "Choose 2"],
  [["End", "Enter", " "], "Choose 4"],
  [["Enter"], [null]],
  [["Home", "Escape"], "Dismiss"],
])("the keys %j lead to %j", (keys, end) => {
  let cursor = MENU_START
  let outcome: unknown
  for (const key of keys) {
    const step = menuKeyStep(items, cursor, key)
    // A choice or a dismissal leaves the cursor where it was; only its outcome is compared.
    if (step._tag === "Move") cursor = step.cursor
    outcome = step._tag === "Move" ? [...cursor.trail, cursor.highlighted] : Object.values(step).join(" ")
  }
  expect(outcome).toEqual(end)
})

test("the pointer opens the submenu of its row and closes what lies deeper", () => {
  // The first call opens the submenu at row 4 with nothing highlighted, the second points at row 1
  // within it.
  const inside = cursorAt(items, cursorAt(items, MENU_START, 0, 4), 1, 1)
  expect(inside).toEqual({ trail: [4], highlighted: 1 })
  expect(cursorAt(items, inside, 0, 2)).toEqual({ trail: [], highlighted: 2 })
  // Row 5 is a disabled submenu, so pointing at it closes the open one and highlights nothing.
  expect(cursorAt(items, inside, 0, 5)).toEqual(MENU_START)
})

describe("placement in a window of 1000 × 600", () => {
  // 26 + 4 × 28 + 9 for the rows, 10 above and below them.
  const height = 157
  test.each([
    ["at its point, the submenu beside its row", [100, 100], [100, 100], [344, 191]],
    ["left of a point near the right edge", [900, 100], [652, 100], [408, 191]],
    ["above the bottom edge", [100, 590], [100, 600 - 8 - height], [344, 600 - 8 - 66]],
    ["with a submenu on the left where the right has no room", [600, 100], [600, 100], [356, 191]],
  ])("%s", (_, [x = 0, y = 0], ...panels) => {
    // The submenu starts 248 - 4 = 244 to the right of its parent, and 26 + 28 + 28 + 9 = 91 below
    // the parent's top, hence 344 and 191 for a menu at 100, 100.
    const placed = menuPanels({ x, y, viewport: { width: 1000, height: 600 }, items }, [4])
    expect(placed.map(({ left, top }) => [left, top])).toEqual(panels)
  })

  test("a menu taller than the window starts at its top", () => {
    // Fifty rows of 28 need 1400, so the top that would fit is negative and the margin of 8 wins.
    const many = Array.from({ length: 50 }, (_, id) => action(id))
    const [panel] = menuPanels({ x: 0, y: 300, viewport: { width: 1000, height: 600 }, items: many }, [])
    expect(panel?.top).toBe(8)
  })
})
