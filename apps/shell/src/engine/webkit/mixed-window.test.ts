/*
 * Checks two decisions as plain functions: which holes holesOf leaves in WebKit's pages, and when
 * mayUseWebKit allows that engine. Both tables lay a small change over a common base, so a row
 * names just what differs.
 */
import type { View } from "@ferrune/engine"
import { expect, test } from "vitest"
import { mayUseWebKit } from "../choice.ts"
import { holesOf } from "./mixed-window.ts"

/**
 * PLACE as a hole: x, y, width, height and radius, in that order.
 */
const HOLE = [10, 20, 300, 400, 8]
const PLACE = { x: 10, y: 20, width: 300, height: 400, radius: 8, visible: true }

// Ids run from the bottom to the top, and negative ones are WebKit's. In [-1, 1, -2, 2] page -1
// lies under two Chromium views and gets two holes, -2 gets one, and Chromium's own pages get
// none.
test.each([
  ["nothing above", [1, -1], {}, [[], []]],
  ["a view of Chromium's above", [-1, 1], {}, [[HOLE], []]],
  ["a hidden one", [-1, 1], { visible: false }, [[], []]],
  ["an empty one", [-1, 1], { width: 0 }, [[], []]],
  ["pages of both engines above", [-1, 1, -2, 2], {}, [[HOLE, HOLE], [], [HOLE], []]],
])("a page of WebKit's has holes for %s", (_, ids, change, holes) => {
  const list = ids.map((id) => ({ page: { id } }) as View)
  expect(holesOf(list, () => ({ ...PLACE, ...change }))).toEqual(holes)
})

const BETA = { platform: "darwin", kernel: "23.1.0", environment: {}, isBeta: true } as const

test.each([
  ["a beta on macOS", {}, true],
  ["a release", { isBeta: false }, false],
  ["a release that is told so", { isBeta: false, environment: { VESK_HYBRID: "1" } }, true],
  ["a beta that is told not to", { environment: { VESK_HYBRID: "0" } }, false],
  ["an older macOS", { kernel: "22.6.0" }, false],
  ["Linux", { platform: "linux", environment: { VESK_HYBRID: "1" } }, false],
] as const)("%s has WebKit: %s", (_, change, expected) => {
  expect(mayUseWebKit({ ...BETA, ...change })).toBe(expected)
})
