import { hexOfHsl, hslOfHex } from "./colour.ts"
import type { Backdrop, Scheme, Theme, ThemeLook, ThemeMode } from "./theme.ts"
import type { ThemeColor } from "./theme-color.ts"

/** The lightness that a colour may have in each scheme, both ends included. */
export const SCHEME_LIGHTNESS = {
  Light: { low: 0.7, high: 0.93 },
  Dark: { low: 0.1, high: 0.34 },
} as const satisfies Record<Scheme, { readonly low: number; readonly high: number }>

export const otherScheme = (scheme: Scheme): Scheme => (scheme === "Light" ? "Dark" : "Light")

export const backdropOf = (theme: Theme, appearance: Scheme): Backdrop => {
  if (theme.look._tag === "Fixed") return theme.look.backdrop
  return appearance === "Light" ? theme.look.light : theme.look.dark
}

const movedColor = (color: ThemeColor, from: Scheme, to: Scheme): ThemeColor => {
  const source = SCHEME_LIGHTNESS[from]
  const target = SCHEME_LIGHTNESS[to]
  const { h, s, l } = hslOfHex(color)
  if (l >= target.low && l <= target.high) return color
  if (from === to) return hexOfHsl({ h, s, l: Math.min(target.high, Math.max(target.low, l)) })
  const height = Math.min(1, Math.max(0, (l - source.low) / (source.high - source.low)))
  return hexOfHsl({ h, s, l: target.low + height * (target.high - target.low) })
}

/** The backdrop with its colours moved into the lightness of a scheme. */
export const backdropFor = (backdrop: Backdrop, scheme: Scheme): Backdrop => ({
  ...backdrop,
  colors: backdrop.colors.map((color) => movedColor(color, backdrop.scheme, scheme)),
  scheme,
})

const adaptive = (backdrop: Backdrop): ThemeLook => ({
  _tag: "Adaptive",
  light: backdropFor(backdrop, "Light"),
  dark: backdropFor(backdrop, "Dark"),
})

export const withEditedBackdrop = (theme: Theme, backdrop: Backdrop): Theme => {
  if (theme.look._tag === "Fixed") return { ...theme, look: { _tag: "Fixed", backdrop } }
  const moved = backdropFor(backdrop, otherScheme(backdrop.scheme))
  const [light, dark] = backdrop.scheme === "Light" ? [backdrop, moved] : [moved, backdrop]
  return { ...theme, look: { _tag: "Adaptive", light, dark } }
}

/** `current` is the backdrop that the theme shows now. */
export const withMode = (theme: Theme, current: Backdrop, mode: ThemeMode): Theme => ({
  ...theme,
  look: mode === "Auto" ? adaptive(current) : { _tag: "Fixed", backdrop: backdropFor(current, mode) },
})
