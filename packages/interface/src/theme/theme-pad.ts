/*
 * Maps theme colours to points on a round pad and back, and builds new colour sets by moving,
 * adding or shuffling. Hue is the angle and saturation the distance from the centre; lightness has
 * no place on the pad, so a moved colour takes it from its old value. Hues pass through one
 * wrapping step before they become hex again.
 */
import { clampLightness, hexOfHsl, hslOfHex, type Scheme, type ThemeColor } from "@ferrune/protocol"
import { clamped } from "./color-rules.ts"

/** A place on the pad, from 0 to 1 each way: hue runs round the centre, saturation grows outwards. */
export type PadPoint = { readonly x: number; readonly y: number }

/**
 * The remainder keeps the sign in JavaScript, hence the added turn: -50 becomes 310. Hues below
 * -360 would stay negative.
 */
const turned = (hue: number): number => (hue + 360) % 360

export const padPoint = (color: ThemeColor): PadPoint => {
  const { h, s } = hslOfHex(color)
  // Taking off 90 degrees puts hue 0 at the top, as y grows downwards; `padColor` adds them back.
  const angle = ((h - 90) * Math.PI) / 180
  return { x: 0.5 + Math.cos(angle) * s * 0.5, y: 0.5 + Math.sin(angle) * s * 0.5 }
}

const padColor = ({ x, y }: PadPoint, lightness: number): ThemeColor => {
  const [dx, dy] = [x - 0.5, y - 0.5]
  const h = turned((Math.atan2(dy, dx) * 180) / Math.PI + 90)
  return hexOfHsl({ h, s: clamped(2 * Math.hypot(dx, dy)), l: lightness })
}

export const nearestHandle = (colors: ReadonlyArray<ThemeColor>, { x, y }: PadPoint): number => {
  const distances = colors.map(padPoint).map((handle) => Math.hypot(handle.x - x, handle.y - y))
  // With no colours indexOf gives -1, which becomes 0, so the index may point at nothing.
  return Math.max(0, distances.indexOf(Math.min(...distances)))
}

/** Moves one colour to a point; the first takes the others along. */
export const placeThemeColor = (
  colors: ReadonlyArray<ThemeColor>,
  index: number,
  point: PadPoint,
  scheme: Scheme,
): ReadonlyArray<ThemeColor> => {
  const before = colors[index]
  if (before === undefined) return colors
  const from = hslOfHex(before)
  const placed = padColor(point, clampLightness(from.l, scheme))
  if (index !== 0) return colors.with(index, placed)
  const to = hslOfHex(placed)
  // The hue of a near grey means little, and a shift measured from it would swing the others at
  // random.
  const hueShift = from.s < 0.02 ? 0 : to.h - from.h
  return colors.map((color, at) => {
    if (at === 0) return placed
    const { h, s, l } = hslOfHex(color)
    // A first colour dragged from hue 10 to 350 shifts by 340, so one at 40 lands on 20.
    return hexOfHsl({ h: turned(h + hueShift), s: clamped(s + to.s - from.s), l: clampLightness(l, scheme) })
  })
}

export const addedThemeColor = (color: ThemeColor): ThemeColor => {
  const { h, s, l } = hslOfHex(color)
  return hexOfHsl({ h: turned(h + 40), s: Math.max(s, 0.4), l })
}

const ROLL_LIGHTNESS = { Light: [0.86, 0.79, 0.91], Dark: [0.26, 0.18, 0.3] } as const satisfies Record<Scheme, unknown>

/** Three numbers from 0 to 1 that a shuffle draws. */
export type Roll = { readonly hue: number; readonly spread: number; readonly saturation: number }

export const rolledColors = (count: number, scheme: Scheme, roll: Roll): ReadonlyArray<ThemeColor> => {
  const spread = 15 + roll.spread * 35
  const s = scheme === "Light" ? 0.45 + roll.saturation * 0.45 : 0.4 + roll.saturation * 0.3
  // Count is held to 1 to 3. With hue and spread at 0.5 the hues are 180, 212.5 and 147.5.
  return [0, spread, -spread]
    .slice(0, clamped(count, 1, 3))
    .map((shift, at) => hexOfHsl({ h: turned(roll.hue * 360 + shift), s, l: ROLL_LIGHTNESS[scheme][at] ?? 0 }))
}
