/*
 * Boils a picture's bytes down to the few colour facts that a shot is composed from. paletteOf
 * first drops the pixels that are mostly transparent, then takes means of the rest for the whole
 * picture and for its top row. The accent comes from the same drawn pixels: binsOf sorts the vivid
 * ones by hue, and accentOf picks the strongest neighbourhood of bins. Nothing is kept between
 * calls.
 */
import { type Color, luminance, toOklch } from "./color.ts"

export interface ShotPalette {
  readonly dark: boolean
  readonly average: Color
  /** The colour of the picture's top edge. */
  readonly top: Color
  /**
   * False also when no pixel of the top row is opaque enough to count.
   */
  readonly topUniform: boolean
  /**
   * Hue in degrees from 0 up to 360; null when too few pixels are vivid.
   */
  readonly accent: { readonly hue: number; readonly chroma: number } | null
}

/** Four bytes a pixel: red, green, blue, alpha. */
interface Sample {
  readonly pixels: Uint8Array
  /** One row of the picture's top. */
  readonly edge: Uint8Array
  readonly side: number
}

/**
 * Makes each bin 15 degrees wide.
 */
const HUE_BINS = 24
const ACCENT_MIN_CHROMA = 0.07
const ACCENT_MIN_LIGHTNESS = 0.3
const ACCENT_MAX_LIGHTNESS = 0.93
/**
 * Share of the drawn pixels that must be vivid: at least 4 in 1000.
 */
const ACCENT_MIN_SHARE = 0.004
/**
 * Largest range in any one channel, on the scale of 0 to 255.
 */
const UNIFORM_SPREAD = 14
const MIN_ALPHA = 128
const DARK_LUMINANCE = 0.2

function* opaque(bytes: Uint8Array): Generator<Color> {
  for (let at = 0; at + 3 < bytes.length; at += 4) {
    // A pixel with alpha 127 is left out altogether, not blended.
    if (bytes[at + 3]! >= MIN_ALPHA) yield { r: bytes[at]!, g: bytes[at + 1]!, b: bytes[at + 2]! }
  }
}

const meanOf = (colors: ReadonlyArray<Color>, fallback: Color): Color => {
  if (colors.length === 0) return fallback
  const sum = { r: 0, g: 0, b: 0 }
  for (const { r, g, b } of colors) {
    sum.r += r
    sum.g += g
    sum.b += b
  }
  return { r: sum.r / colors.length, g: sum.g / colors.length, b: sum.b / colors.length }
}

const spreadOf = (values: ReadonlyArray<number>) => Math.max(...values) - Math.min(...values)

/**
 * The length check comes first, as the spread of no values would be minus infinity and pass as
 * uniform.
 */
const isUniform = (colors: ReadonlyArray<Color>) =>
  colors.length > 0 &&
  (["r", "g", "b"] as const).every((channel) => spreadOf(colors.map((color) => color[channel])) <= UNIFORM_SPREAD)

/**
 * Sums over the pixels of a bin. x and y add up the hues as arrows as long as their chroma, so
 * that hues can be averaged across 0 degrees.
 */
interface Bin {
  readonly chroma: number
  readonly x: number
  readonly y: number
  readonly count: number
}

const EMPTY: Bin = { chroma: 0, x: 0, y: 0, count: 0 }

const joined = (bins: ReadonlyArray<Bin>): Bin =>
  bins.reduce((sum, { chroma, x, y, count }) => ({
    chroma: sum.chroma + chroma,
    x: sum.x + x,
    y: sum.y + y,
    count: sum.count + count,
  }))

const binsOf = (colors: ReadonlyArray<Color>): ReadonlyArray<Bin> => {
  const bins = Array.from({ length: HUE_BINS }, () => EMPTY)
  for (const color of colors) {
    const { l, c, h } = toOklch(color)
    if (c < ACCENT_MIN_CHROMA || l < ACCENT_MIN_LIGHTNESS || l > ACCENT_MAX_LIGHTNESS) continue
    // The remainder puts a hue of exactly 360 in bin 0; 350 gives 23.3 and so bin 23.
    const at = Math.floor((h / 360) * HUE_BINS) % HUE_BINS
    const angle = (h * Math.PI) / 180
    bins[at] = joined([bins[at]!, { chroma: c, x: c * Math.cos(angle), y: c * Math.sin(angle), count: 1 }])
  }
  return bins
}

/** The hue that stands out, looked for in neighbouring bins together: a red lies on both sides of 0 degrees. */
const accentOf = (colors: ReadonlyArray<Color>): ShotPalette["accent"] => {
  const bins = binsOf(colors)
  // Adding 23 steps one bin back without a negative index: bin 0 gets 0, 23 and 1.
  const around = (at: number) => [at, at + HUE_BINS - 1, at + 1].map((index) => bins[index % HUE_BINS]!)
  const score = (at: number) => {
    const [own, before, after] = around(at)
    return own!.chroma + (before!.chroma + after!.chroma) / 2
  }
  const best = bins.reduce((best, _, at) => (score(at) > score(best) ? at : best), 0)
  const coloured = bins.reduce((sum, { count }) => sum + count, 0)
  // With no drawn pixels the score is 0, so null is returned whatever the division 0 / 0 gives.
  if (score(best) === 0 || coloured / colors.length < ACCENT_MIN_SHARE) return null
  const { x, y, chroma, count } = joined(around(best))
  // Equal arrows at 350 and 10 degrees give 0, where a plain mean would give 180. atan2 can be
  // negative, hence the added turn.
  return { hue: ((Math.atan2(y, x) * 180) / Math.PI + 360) % 360, chroma: count === 0 ? 0 : chroma / count }
}

const WHITE: Color = { r: 255, g: 255, b: 255 }

/** The colours of a picture that steer how its shot is composed. */
export const paletteOf = ({ pixels, edge }: Sample): ShotPalette => {
  // An entirely transparent picture has a white average, and an undrawn top row takes over the
  // average.
  const [drawn, top] = [[...opaque(pixels)], [...opaque(edge)]]
  const average = meanOf(drawn, WHITE)
  return {
    dark: luminance(average) < DARK_LUMINANCE,
    average,
    top: meanOf(top, average),
    topUniform: isUniform(top),
    accent: accentOf(drawn),
  }
}
