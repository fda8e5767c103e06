/*
 * Turns the colours of a backdrop into the ones really painted, and those into a CSS background.
 * Each colour is faded towards the base of its scheme, then pushed lighter or darker if it still
 * misses the scheme's limit. The gradient is built from the same painted colours that other code
 * measures contrast against.
 */
import { type Backdrop, hexOf, hexOfHsl, hslOfHex, rgbOf, type Scheme, type ThemeColor } from "@ferrune/protocol"
import { clamped, relativeLuminance, searchLightness } from "./color-rules.ts"

const SCHEME_BASES = { Light: "#f4f4f3", Dark: "#1c1c1e" } as const satisfies Record<Scheme, ThemeColor>

const fits = (scheme: Scheme) => (color: ThemeColor) => {
  if (scheme === "Dark") return relativeLuminance(color) <= 0.06
  const { r, g, b } = rgbOf(color)
  // The sum weighs the raw 0 to 255 channels, unlike the luminance used for Dark; 178.5 is 70% of
  // 255.
  return 0.2126 * r + 0.7152 * g + 0.0722 * b >= 178.5
}

const withinScheme = (color: ThemeColor, scheme: Scheme): ThemeColor =>
  fits(scheme)(color) ? color : hexOfHsl(searchLightness(hslOfHex(color), scheme === "Light" ? 1 : 0, fits(scheme)))

/** The colours as they are painted: faded by the intensity, and light or dark enough for the text on them. */
export const backdropColors = ({ colors, intensity, scheme }: Backdrop): ReadonlyArray<ThemeColor> => {
  const base = rgbOf(SCHEME_BASES[scheme])
  const strength = clamped(intensity)
  return colors.map((color) => {
    const { r, g, b } = rgbOf(color)
    // Strength 0 gives the base and 1 the colour itself: red 18 on the Light base 244 at 0.5
    // becomes 131.
    const faded = hexOf({
      r: base.r + (r - base.r) * strength,
      g: base.g + (g - base.g) * strength,
      b: base.b + (b - base.b) * strength,
    })
    return withinScheme(faded, scheme)
  })
}

const gradientOf = ([first, second, third]: ReadonlyArray<ThemeColor>): ReadonlyArray<string> => {
  if (second === undefined) return [`linear-gradient(${first}, ${first})`]
  if (third === undefined)
    return [
      `radial-gradient(140% 90% at 0% 0%, ${first}, transparent 70%)`,
      `radial-gradient(140% 90% at 100% 100%, ${second}, transparent 70%)`,
      `linear-gradient(155deg, ${first}, ${second})`,
    ]
  // CSS paints the first layer on top, so the flat second colour comes last as the ground.
  return [
    `radial-gradient(130% 80% at 0% 0%, ${first}, transparent 75%)`,
    `radial-gradient(130% 80% at 100% 100%, ${third}, transparent 75%)`,
    `linear-gradient(${second}, ${second})`,
  ]
}

export const backdropGradient = (backdrop: Backdrop): string => gradientOf(backdropColors(backdrop)).join(", ")

export const grainOpacity = (grain: number): number => grain * 0.55
