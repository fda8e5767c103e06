/*
 * Colour arithmetic shared by the theme code: averaging, mixing, contrast, and a search for a
 * lightness that meets a condition. Colours arrive as hex or HSL and are converted at the edges,
 * so results returned as hex are limited to what hex can express.
 */
import { type Hsl, hexOf, hexOfHsl, hslOfHex, luminanceOf, rgbOf, type ThemeColor } from "@ferrune/protocol"

export const clamped = (value: number, low = 0, high = 1): number => Math.min(high, Math.max(low, value))

export const relativeLuminance = (color: ThemeColor): number => {
  const { r, g, b } = rgbOf(color)
  return luminanceOf([r / 255, g / 255, b / 255])
}

export const contrastRatio = (one: ThemeColor, other: ThemeColor): number => {
  const luminances = [relativeLuminance(one), relativeLuminance(other)]
  // The lighter colour goes on top of the fraction, so the order of the arguments does not matter
  // and equal colours give 1.
  return (Math.max(...luminances) + 0.05) / (Math.min(...luminances) + 0.05)
}

export const averageColor = (colors: ReadonlyArray<ThemeColor>): ThemeColor => {
  const channels = colors.map(rgbOf)
  // The divisor is at least 1, so an empty list averages to black instead of NaN.
  const mean = (channel: "r" | "g" | "b") =>
    channels.reduce((sum, color) => sum + color[channel], 0) / Math.max(1, channels.length)
  return hexOf({ r: mean("r"), g: mean("g"), b: mean("b") })
}

/** `top` laid over `below` at an opacity. */
export const mixColor = (top: ThemeColor, opacity: number, below: ThemeColor): ThemeColor => {
  const [over, under] = [rgbOf(top), rgbOf(below)]
  const mixed = (channel: "r" | "g" | "b") => over[channel] * opacity + under[channel] * (1 - opacity)
  return hexOf({ r: mixed("r"), g: mixed("g"), b: mixed("b") })
}

/**
 * Saturation counts for less near black and white: s 1 at l 0.95 scores only 0.1.
 */
const colorfulness = ({ s, l }: Hsl): number => s * (1 - Math.abs(2 * l - 1))

/**
 * Needs at least one colour, because reduce has no start value; on a tie the earlier colour wins.
 */
export const mostColorful = (colors: ReadonlyArray<ThemeColor>): Hsl =>
  colors.map(hslOfHex).reduce((best, color) => (colorfulness(color) > colorfulness(best) ? color : best))

export const hslText = ({ h, s, l }: Hsl, alpha = 1): string => {
  const opacity = alpha < 1 ? ` / ${alpha.toFixed(3)}` : ""
  return `hsl(${h.toFixed(1)} ${(s * 100).toFixed(1)}% ${(l * 100).toFixed(1)}%${opacity})`
}

/** The colour itself when it passes, else the nearest lightness towards black (0) or white (1) that does. */
export const searchLightness = (color: Hsl, target: 0 | 1, passes: (color: ThemeColor) => boolean): Hsl => {
  if (passes(hexOfHsl(color))) return color
  let low = color.l
  let high: number = target
  // Each round halves the gap, and `high` is either a lightness that passed or the untested
  // target. From 0.5 towards 0 it tries 0.25, then 0.375 if that passed.
  for (let round = 0; round < 9; round += 1) {
    const middle = (low + high) / 2
    if (passes(hexOfHsl({ ...color, l: middle }))) high = middle
    else low = middle
  }
  return { ...color, l: high }
}
