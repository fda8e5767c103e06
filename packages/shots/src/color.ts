/** Channels from 0 to 255. */
export interface Color {
  readonly r: number
  readonly g: number
  readonly b: number
}

export interface Oklch {
  readonly l: number
  readonly c: number
  /** In degrees, from 0 up to 360. */
  readonly h: number
}

/** Fixed to that many decimals, without trailing zeros. */
export const round = (value: number, places: number): number => Number(value.toFixed(places))

export const px = (length: number): string => `${round(length, 2)}px`

const wrapped = (hue: number) => ((hue % 360) + 360) % 360

export const linear = (channel: number): number => {
  const value = channel / 255
  return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
}

export const luminance = ({ r, g, b }: Color): number => 0.2126 * linear(r) + 0.7152 * linear(g) + 0.0722 * linear(b)

export const toOklch = (color: Color): Oklch => {
  const [r, g, b] = [linear(color.r), linear(color.g), linear(color.b)]
  const l = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b)
  const m = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b)
  const s = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b)
  const [x, y] = [
    1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s,
    0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s,
  ]
  return {
    l: 0.2104542553 * l + 0.793617785 * m - 0.0040720468 * s,
    c: Math.hypot(x, y),
    h: wrapped((Math.atan2(y, x) * 180) / Math.PI),
  }
}

const alphaText = (alpha: number) => (alpha === 1 ? "" : ` / ${round(alpha, 3)}`)

export const oklch = (l: number, c: number, h: number, alpha = 1): string =>
  `oklch(${round(l, 3)} ${round(c, 3)} ${round(wrapped(h), 1)}${alphaText(alpha)})`

export const rgb = ({ r, g, b }: Color, alpha = 1): string =>
  `rgb(${Math.round(r)} ${Math.round(g)} ${Math.round(b)}${alphaText(alpha)})`

export const black = (alpha: number): string => rgb({ r: 0, g: 0, b: 0 }, alpha)
export const white = (alpha: number): string => rgb({ r: 255, g: 255, b: 255 }, alpha)
