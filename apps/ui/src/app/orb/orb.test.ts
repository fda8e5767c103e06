/*
 * Pins the orb's seeded matter, its sparks and its palette to known numbers, so that a changed
 * order or number of random draws shows up as a failure.
 */
import { expect, test } from "vitest"
import { orbDust, orbHarmonics } from "./matter.ts"
import { orbPalette } from "./palette.ts"
import { makeSparks } from "./sparks.ts"

test("the sphere is made of the same matter each time", () => {
  const { harmonics, flareHarmonics } = orbHarmonics(99)
  expect(harmonics.slice(0, 8)).toEqual([8, 18, 52, 97, 7, 23, 67, 110])
  expect(flareHarmonics.slice(0, 3)).toEqual([6, 7, 9])

  const { home, seed, count, rows } = orbDust(1337, 60)
  const tones = Array.from({ length: count }, (_, at) => home[at * 4 + 3])
  // The last five numbers count the particles of tones 0 to 4, and add up to the 60.
  expect([count, rows, ...[0, 1, 2, 3, 4].map((tone) => tones.filter((other) => other === tone).length)]).toEqual([
    60, 1, 8, 7, 21, 22, 2,
  ])
  // The values come from 32-bit floats, where 1.3 is not exactly 1.3, so they are rounded before
  // the exact comparison.
  const first = [...home.slice(0, 4), seed[0] ?? 0].map((value) => Number(value.toFixed(3)))
  expect(first).toEqual([-0.21, -0.595, 0.636, 2, 1.3])

  const sparks = makeSparks(913)
  while (sparks.values()[0] === 0) sparks.advance(0.01, true)
  expect(sparks.values()[0]).toBeCloseTo(1.837, 2)
})

test("a colour that is none draws a violet sphere", () => {
  expect(orbPalette({ color: "none", light: false }).rim).toEqual([0.58, 0.47, 1])
  expect(orbPalette({ color: "#ff0000", light: false }).rimMid).toEqual([0.85, 0, 0])
})
