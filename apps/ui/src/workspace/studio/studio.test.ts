/*
 * Checks the rounding of masks, the line thickness and the size of the reduced copy on fixed
 * numbers.
 */
import { expect, test } from "vitest"
import { scaledSize } from "./export.ts"
import { lineWidth, maskedBox } from "./shapes.ts"

test("a mask covers the same whole pixels from whichever corner it is drawn", () => {
  const [start, end] = [
    { x: 10.6, y: 20.2 },
    { x: 4.3, y: 31.9 },
  ]
  const box = maskedBox({ start, end })
  expect(maskedBox({ start: end, end: start })).toEqual(box)
  // Across, floor(4.3) = 4 and ceil(6.3) + 1 = 8; down, floor(20.2) = 20 and ceil(11.7) + 1 = 13.
  expect(box).toEqual({ x: 4, y: 20, width: 8, height: 13 })
})

test("lines grow with the picture, and the assistant's copy is at most 1600 pixels long", () => {
  // 720 / 360 is 2, which the lower bound raises to 3; 1440 / 360 is 4.
  expect([720, 1440].map(lineWidth)).toEqual([3, 4])
  expect([scaledSize(4000, 3000), scaledSize(800, 600)]).toEqual([
    { width: 1600, height: 1200 },
    { width: 800, height: 600 },
  ])
})
