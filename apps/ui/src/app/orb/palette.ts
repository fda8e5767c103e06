/*
 * Turns a look into the set of colours the orb is drawn with. The accent is parsed to sRGB, and
 * one of two palettes derives the rest from it: on a dark ground by mixing towards white or black
 * and by shifting lightness, on a light ground by setting the lightness in Oklab. Nothing is
 * cached here, so a caller that draws often should keep the result.
 */
import { hexToOklab, oklabToRgb } from "@ferrune/protocol"

/** An sRGB colour, its channels from 0 to 1. */
export type Rgb = readonly [number, number, number]

export type OrbLook = {
  /** The theme's accent, as "#rrggbb". */
  readonly color: string
  /** Whether it lies on a light ground. */
  readonly light: boolean
}

export type OrbPalette = Readonly<
  Record<"rim" | "rimHot" | "rimMid" | "rimDeep" | "spark" | "sparkGlow" | "haze" | "edge", Rgb>
> & {
  /** Of the dust. */
  readonly tones: readonly [Rgb, Rgb, Rgb, Rgb, Rgb]
}

const VIOLET: Rgb = [0.58, 0.47, 1]
const [BLACK, WHITE]: readonly [Rgb, Rgb] = [
  [0, 0, 0],
  [1, 1, 1],
]

/** Looks with equal keys draw the same picture. */
export const orbLookKey = ({ color, light }: OrbLook): string => `${color}|${light}`

const parsed = (color: string): Rgb => {
  // Reads at most six digits, so the alpha of an eight-digit colour is dropped. A text that does
  // not begin with a hex digit, such as "none", gives NaN and so the violet.
  const number = Number.parseInt(color.replace("#", "").slice(0, 6), 16)
  if (Number.isNaN(number)) return VIOLET
  return [((number >> 16) & 255) / 255, ((number >> 8) & 255) / 255, (number & 255) / 255]
}

/**
 * A part of 0 keeps the colour and 1 gives the target: red mixed 0.15 towards black is [0.85, 0,
 * 0]. It works on any three channels, which is how mixedEvenly can use it on Oklab values.
 */
const mixed = ([r, g, b]: Rgb, target: Rgb, part: number): Rgb => [
  r + (target[0] - r) * part,
  g + (target[1] - g) * part,
  b + (target[2] - b) * part,
]

const mixedEvenly = (color: Rgb, target: Rgb, part: number): Rgb =>
  oklabToRgb(mixed(hexToOklab(color), hexToOklab(target), part))

const turned = (
  color: Rgb,
  degrees: number,
  lightness: (before: number) => number,
  chroma: (before: number) => number,
) => {
  // In Oklab the angle of a and b is the hue and their distance from zero the chroma, so the two
  // can be changed apart from each other and from the lightness.
  const [light, a, b] = hexToOklab(color)
  const hue = Math.atan2(b, a) + (degrees * Math.PI) / 180
  const strength = chroma(Math.hypot(a, b))
  const level = Math.min(1, Math.max(0, lightness(light)))
  return oklabToRgb([level, Math.cos(hue) * strength, Math.sin(hue) * strength])
}

/**
 * Changes the lightness relative to the colour's own, whereas set below replaces it.
 */
const shifted = (color: Rgb, degrees: number, lightness: number, chroma: number): Rgb =>
  turned(
    color,
    degrees,
    (before) => before + lightness,
    (before) => before * chroma,
  )

/**
 * The floor of 0.02 leaves a trace of colour even where the accent is grey and has a chroma near
 * 0.
 */
const set = (color: Rgb, degrees: number, lightness: number, chroma: number): Rgb =>
  turned(
    color,
    degrees,
    () => lightness,
    (before) => Math.max(0.02, before * chroma),
  )

const lightPalette = (color: Rgb): OrbPalette => {
  // An accent with a lightness of 0.9 is brought down to 0.62, while one of 0.4 keeps its own.
  const base = set(color, 0, Math.min(hexToOklab(color)[0], 0.62), 1.15)
  return {
    rim: base,
    rimHot: base,
    rimMid: base,
    rimDeep: set(color, 0, 0.72, 0.8),
    spark: set(color, 0, 0.6, 1.2),
    sparkGlow: set(color, 0, 0.78, 0.8),
    haze: set(color, 0, 0.8, 0.6),
    edge: set(color, 0, 0.72, 0.8),
    tones: [
      set(color, 0, 0.56, 1.1),
      set(color, 16, 0.6, 1.05),
      set(color, -16, 0.5, 1.1),
      set(color, 0, 0.66, 0.9),
      set(color, 0, 0.74, 0.7),
    ],
  }
}

const darkPalette = (color: Rgb): OrbPalette => ({
  rim: color,
  rimHot: mixed(color, WHITE, 0.72),
  rimMid: mixed(color, BLACK, 0.15),
  rimDeep: mixed(color, BLACK, 0.45),
  spark: mixed(color, WHITE, 0.45),
  sparkGlow: shifted(color, 0, -0.15, 1),
  haze: mixed(color, BLACK, 0.6),
  edge: shifted(color, 0, -0.3, 0.9),
  tones: [
    shifted(color, 0, -0.06, 1),
    shifted(color, 16, -0.02, 1),
    shifted(color, -16, -0.12, 1.05),
    shifted(mixedEvenly(color, WHITE, 0.25), 0, 0.04, 1),
    mixedEvenly(color, WHITE, 0.7),
  ],
})

export const orbPalette = ({ color, light }: OrbLook): OrbPalette =>
  light ? lightPalette(parsed(color)) : darkPalette(parsed(color))
