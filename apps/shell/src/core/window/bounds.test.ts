/*
 * Checks the layout arithmetic with worked numbers, without a window. Most cases start from one
 * shared page area, and small or impossible sizes test the limits.
 */
import { expect, it } from "vitest"
import {
  findBounds,
  littleWindowGrowth,
  peekBounds,
  sidePanelBounds,
  splitBounds,
  tabBounds,
  toastBounds,
  zoomToastBounds,
} from "./bounds.ts"
import { sidebarEasing } from "./easing.ts"

const box = (x: number, y: number, width: number, height: number) => ({ x, y, width, height })
/**
 * A window of 1440 by 900 with the sidebar ending at 260: 1440 - 260 - 8 = 1172 wide and 900 - 8 -
 * 8 = 884 high.
 */
const area = tabBounds(1440, 900, 260, 8)

// The find bar is 340 + 2 * 16 = 372 wide; in a pane of 240 it shrinks to 240 - 2 * 12 + 32 = 248.
// The peek's margin is 48 in the wide area, but 6% of 600, so 36, in the narrow one.
it("places what the window shows", () => {
  expect(area).toEqual(box(260, 8, 1172, 884))
  expect(splitBounds(area, [0.5, 0.5])).toEqual([box(260, 8, 582, 884), box(850, 8, 582, 884)])
  expect(findBounds(area)).toEqual(box(1064, 4, 372, 76))
  expect(findBounds(box(300, 8, 240, 400))).toEqual(box(296, 4, 248, 76))
  expect(zoomToastBounds(area)).toEqual(box(1284, 4, 152, 64))
  expect(toastBounds(area)).toEqual(box(690, 820, 312, 72))
  expect(peekBounds(area)).toEqual({ card: box(308, 32, 1076, 836), page: box(308, 72, 1076, 796) })
  expect(peekBounds(box(0, 8, 600, 500)).card).toEqual(box(36, 26, 528, 464))
  expect(sidePanelBounds(tabBounds(1440, 900, 260, 42), 8)).toEqual({
    card: box(1072, 8, 360, 884),
    page: box(1072, 44, 360, 848),
    tabs: box(260, 42, 804, 850),
  })
})

// The sidebar's edge at 260 lies beyond the window's width of 200. The find bar's view still keeps
// 32, the room for its shadow on both sides.
it("never gives a size below zero", () => {
  const none = tabBounds(200, 10, 260, 8)
  expect(none).toEqual(box(260, 8, 0, 0))
  const boxes = [...Object.values(sidePanelBounds(none, 8)), ...Object.values(peekBounds(none))]
  expect(boxes.every(({ width, height }) => width >= 0 && height >= 0)).toBe(true)
  expect(findBounds(box(300, 8, 10, 100)).width).toBe(32)
})

// At the end the page must lie exactly where the tab's page will, or it would jump when the tab
// takes over.
it("grows a small window and its page into the main window and its tab", () => {
  const from = box(100, 100, 960, 700)
  const to = box(0, 30, 1440, 900)
  const at = (share: number) => littleWindowGrowth(from, to, 40, 260, 8, share)
  expect(at(0)).toEqual({ window: from, page: box(8, 40, 944, 652) })
  expect(at(0.5)).toEqual({ window: box(50, 65, 1200, 800), page: box(134, 24, 1058, 768) })
  expect(at(1)).toEqual({ window: to, page: area })
})

it("eases the sidebar most of its way in the first quarter", () => {
  expect([-1, 0, 1, 2].map(sidebarEasing)).toEqual([0, 0, 1, 1])
  expect(sidebarEasing(0.25)).toBeCloseTo(0.779, 2)
  expect(sidebarEasing(0.5)).toBeCloseTo(0.955, 2)
  const steps = Array.from({ length: 101 }, (_, step) => sidebarEasing(step / 100))
  expect(steps.every((value, at) => at === 0 || value >= steps[at - 1]!)).toBe(true)
})
