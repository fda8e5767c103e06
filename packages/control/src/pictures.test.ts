import { expect, test } from "vitest"
import { canvasOf } from "./canvases.ts"
import { presetOf } from "./devices.ts"

test("a device is found by its preset and its other names", () => {
  const found = (name: string) => presetOf(name)?.name
  expect([" iPhone ", "tablet", "ipad-landscape", "1440p", "800x600", "toString"].map(found)).toEqual([
    "mobile",
    "tablet",
    "tablet-landscape",
    "desktop-wide",
    undefined,
    undefined,
  ])
})

test.each([
  ["AUTO", "auto"],
  ["16:9", "1600x900"],
  ["1200x630", "1200x630"],
  ["1200 × 630", "1200x630"],
  ["200x4096", "200x4096"],
  ["199x500", undefined],
  ["500x4097", undefined],
  ["constructor", undefined],
])("a canvas named %s is %s", (name, expected) => {
  const canvas = canvasOf(name)
  expect(typeof canvas === "object" ? `${canvas.width}x${canvas.height}` : canvas).toBe(expected)
})
