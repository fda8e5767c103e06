import type { ThemeColor } from "./theme-color.ts"

/** Channels from 0 to 255. */
export interface Rgb {
  readonly r: number
  readonly g: number
  readonly b: number
}

/** Hue in degrees, saturation and lightness from 0 to 1. */
export interface Hsl {
  readonly h: number
  readonly s: number
  readonly l: number
}

export const rgbOf = (color: ThemeColor): Rgb => {
  const pair = (at: number) => Number.parseInt(color.slice(at, at + 2), 16)
  return { r: pair(1), g: pair(3), b: pair(5) }
}

export const hexOf = ({ r, g, b }: Rgb): ThemeColor => {
  const pair = (channel: number) =>
    Math.round(Math.min(255, Math.max(0, channel)))
      .toString(16)
      .padStart(2, "0")
  return `#${pair(r)}${pair(g)}${pair(b)}`
}

export const hslOf = (color: Rgb): Hsl => {
  const [r, g, b] = [color.r / 255, color.g / 255, color.b / 255]
  const max = Math.max(r, g, b)
  const min = Math.min(r, g, b)
  const range = max - min
  const l = (max + min) / 2
  if (range === 0) return { h: 0, s: 0, l }
  const s = Math.min(1, Math.max(0, range / (1 - Math.abs(2 * l - 1))))
  if (max === r) return { h: (((g - b) / range + 6) % 6) * 60, s, l }
  if (max === g) return { h: ((b - r) / range + 2) * 60, s, l }
  return { h: ((r - g) / range + 4) * 60, s, l }
}

const channelsOf = (hue: number, chroma: number, between: number): readonly [number, number, number] => {
  if (hue < 60) return [chroma, between, 0]
  if (hue < 120) return [between, chroma, 0]
  if (hue < 180) return [0, chroma, between]
  if (hue < 240) return [0, between, chroma]
  if (hue < 300) return [between, 0, chroma]
  return [chroma, 0, between]
}

export const rgbOfHsl = ({ h, s, l }: Hsl): Rgb => {
  const hue = ((h % 360) + 360) % 360
  const chroma = (1 - Math.abs(2 * l - 1)) * s
  const between = chroma * (1 - Math.abs(((hue / 60) % 2) - 1))
  const base = l - chroma / 2
  const [r, g, b] = channelsOf(hue, chroma, between)
  return { r: (r + base) * 255, g: (g + base) * 255, b: (b + base) * 255 }
}

export const hslOfHex = (color: ThemeColor): Hsl => hslOf(rgbOf(color))

export const hexOfHsl = (color: Hsl): ThemeColor => hexOf(rgbOfHsl(color))
