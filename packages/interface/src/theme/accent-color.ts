/*
 * Derives from a backdrop the accent colour and the surface behind floating palettes. The painted
 * colours are computed first, and the most colourful of them gives a starting accent. The search
 * then moves only the lightness of that start until it contrasts enough with the palette surface
 * and with each tint the painted colours can produce.
 */
import {
  type Backdrop,
  type Hsl,
  hexOfHsl,
  hslOfHex,
  MIN_WINDOW_OPACITY,
  type Scheme,
  type ThemeColor,
} from "@ferrune/protocol"
import { backdropColors } from "./backdrop-colors.ts"
import { averageColor, clamped, contrastRatio, mixColor, mostColorful, searchLightness } from "./color-rules.ts"
import { veilAlpha } from "./window-veil.ts"

const ACCENT_CONTRAST = 4.6
const TINT_CONTRAST = 3.1

const WHITE = "#ffffff"
const BLACK = "#000000"

/** The opaque surface of what floats over the pages. */
export const paletteSurface = (colors: ReadonlyArray<ThemeColor>, scheme: Scheme): Hsl => {
  // The cap and the factor keep saturation at or below 0.35 * 0.6 = 0.21.
  const { h, s } = hslOfHex(averageColor(colors))
  return { h, s: Math.min(s, 0.35) * 0.6, l: scheme === "Light" ? 0.985 : 0.16 }
}

/** Every surface on which the accent may have to be read. */
const accentTints = (colors: ReadonlyArray<ThemeColor>, scheme: Scheme): ReadonlyArray<ThemeColor> => {
  const light = scheme === "Light"
  // The desktop is the opposite of the veil, so the tints include the least favourable thing that
  // can shine through.
  const [veil, desktop] = light ? [WHITE, BLACK] : [BLACK, WHITE]
  return [averageColor(colors), ...colors].flatMap((color) => {
    const washed = mixColor(WHITE, light ? 0.38 : 0.05, color)
    const card = mixColor(WHITE, light ? 0.84 : 0.11, washed)
    const translucent = mixColor(color, MIN_WINDOW_OPACITY, desktop)
    return [color, washed, card, mixColor(veil, veilAlpha(scheme, MIN_WINDOW_OPACITY), translucent)]
  })
}

const firstAccent = (colors: ReadonlyArray<ThemeColor>, light: boolean): Hsl => {
  const { h, s, l } = mostColorful(colors)
  // Nearly grey colours keep their low saturation, since raising it to 0.5 or 0.6 would invent a
  // strong hue.
  if (s < 0.08) return { h: hslOfHex(averageColor(colors)).h, s, l: light ? 0.3 : 0.8 }
  return light
    ? { h, s: Math.max(s, 0.5), l: clamped(l, 0.36, 0.5) }
    : { h, s: Math.max(s, 0.6), l: clamped(l, 0.62, 0.72) }
}

export const accentColor = (backdrop: Backdrop): Hsl => {
  const colors = backdropColors(backdrop)
  const light = backdrop.scheme === "Light"
  const surface = hexOfHsl(paletteSurface(colors, backdrop.scheme))
  const tints = accentTints(colors, backdrop.scheme)
  // Light schemes darken the accent and dark ones lighten it. The second contrast check covers
  // accent text on a fill that holds 16% of the accent itself.
  return searchLightness(
    firstAccent(colors, light),
    light ? 0 : 1,
    (color) =>
      contrastRatio(color, surface) >= ACCENT_CONTRAST &&
      contrastRatio(color, mixColor(color, 0.16, surface)) >= TINT_CONTRAST &&
      tints.every((tint) => contrastRatio(color, tint) >= TINT_CONTRAST),
  )
}
