import { hexToOklab, luminanceOf } from "@ferrune/protocol/oklab"

/** Channels from 0 to 255. */
export interface Color {
  readonly r: number
  readonly g: number
  readonly b: number
}

interface Oklch {
  readonly l: number
  readonly c: number
  /** In degrees, from 0 up to 360. */
  readonly h: number
}

/** Fixed to that many decimals, without trailing zeros. */
export const round = (value: number, places: number): number => Number(value.toFixed(places))

export const px = (length: number): string => `${round(length, 2)}px`

const wrapped = (hue: number) => ((hue % 360) + 360) % 360

const shares = ({ r, g, b }: Color) => [r / 255, g / 255, b / 255] as const

export const luminance = (color: Color): number => luminanceOf(shares(color))

export const toOklch = (color: Color): Oklch => {
  const [l, x, y] = hexToOklab(shares(color))
  return { l, c: Math.hypot(x, y), h: wrapped((Math.atan2(y, x) * 180) / Math.PI) }
}

const alphaText = (alpha: number) => (alpha === 1 ? "" : ` / ${round(alpha, 3)}`)

export const oklch = (l: number, c: number, h: number, alpha = 1): string =>
  `oklch(${round(l, 3)} ${round(c, 3)} ${round(wrapped(h), 1)}${alphaText(alpha)})`

export const rgb = ({ r, g, b }: Color, alpha = 1): string =>
  `rgb(${Math.round(r)} ${Math.round(g)} ${Math.round(b)}${alphaText(alpha)})`

export const black = (alpha: number): string => rgb({ r: 0, g: 0, b: 0 }, alpha)
export const white = (alpha: number): string => rgb({ r: 255, g: 255, b: 255 }, alpha)
