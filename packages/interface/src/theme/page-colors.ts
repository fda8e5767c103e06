/*
 * Adapts colours taken from pages and icons to the browser's own surfaces. Icon colours become
 * rings with a lightness suited to each scheme, or a neutral grey where they have too little
 * colour. A page colour becomes a set of bar variables whose text and hover shades follow from its
 * luminance.
 */
import { type Hsl, hslOfHex, type Scheme, type ThemeColor } from "@ferrune/protocol"
import { clamped, hslText, relativeLuminance } from "./color-rules.ts"
import type { StyleRecord } from "./theme-variables.ts"

const ringColor = ({ h, s, l }: Hsl, scheme: Scheme): Hsl => {
  const light = scheme === "Light"
  // Greys and colours close to black or white have no hue worth showing, so the ring turns
  // neutral.
  if (s < 0.2 || l <= 0.08 || l >= 0.95) return { h: 0, s: 0, l: light ? 0.16 : 0.9 }
  return { h, s: Math.max(s, 0.55), l: light ? clamped(l, 0.38, 0.55) : clamped(l, 0.6, 0.74) }
}

/** The ring of a favourite, in its icon's own colour. */
export const tintVariables = (tint: ThemeColor): StyleRecord => ({
  "--tint-light": hslText(ringColor(hslOfHex(tint), "Light")),
  "--tint-dark": hslText(ringColor(hslOfHex(tint), "Dark")),
})

/** The scheme on which a colourless icon would vanish. */
export const tintScheme = (tint: ThemeColor | null): Scheme | null => {
  if (tint === null) return null
  const { s, l } = hslOfHex(tint)
  if (s >= 0.2) return null
  if (l >= 0.85) return "Light"
  return l <= 0.22 ? "Dark" : null
}

/**
 * Compares the contrast against black with that against white; the two meet at a luminance of
 * about 0.179.
 */
const isLightColor = (luminance: number): boolean => (luminance + 0.05) / 0.05 > 1.05 / (luminance + 0.05)

/** The top bar in the colour of the page below it. */
export const barColors = (color: ThemeColor | null): StyleRecord => {
  if (color === null) return {}
  const luminance = relativeLuminance(color)
  const light = isLightColor(luminance)
  const [ink, opposite] = light ? ["0 0 0", "255 255 255"] : ["255 255 255", "0 0 0"]
  // Only far from the middle is there contrast to spare for translucent text. In between the text
  // stays opaque, and hover shades move away from it.
  const extreme = light ? luminance > 0.62 : luminance < 0.045
  const wash = extreme ? ink : opposite
  return {
    "--bar": color,
    "--bar-text": extreme ? `rgb(${ink} / 88%)` : `rgb(${ink})`,
    "--bar-muted": extreme ? `rgb(${ink} / 80%)` : `rgb(${ink})`,
    "--bar-hover": `rgb(${wash} / 8%)`,
    "--bar-pressed": `rgb(${wash} / 14%)`,
    "--accent": "var(--bar-text)",
    "--focus": "var(--bar-text)",
    "--card": "var(--bar-pressed)",
    "--bar-scheme": light ? "light" : "dark",
  }
}
