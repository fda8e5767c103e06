/*
 * Turns a browser state into its theme and backdrop, and a backdrop into the CSS variables that
 * draw it. Text, accent and palette are all derived from the painted colours rather than the
 * stored ones, so they fit what is on the screen. Results are remembered for each backdrop object.
 */
import {
  type Backdrop,
  type BrowserState,
  backdropOf,
  DEFAULT_THEME,
  hslOfHex,
  type Scheme,
  type Theme,
} from "@ferrune/protocol"
import { accentColor, paletteSurface } from "./accent-color.ts"
import { backdropColors, backdropGradient, grainOpacity } from "./backdrop-colors.ts"
import { averageColor, hslText } from "./color-rules.ts"

/** Properties for an element's `style`. */
export type StyleRecord = Readonly<Record<string, string>>

export const currentTheme = (state: BrowserState | null): { readonly theme: Theme; readonly backdrop: Backdrop } => {
  // A missing state and an id that matches no theme both fall back to the default theme.
  const theme = state?.themes.find(({ id }) => id === state.themeId) ?? DEFAULT_THEME
  return { theme, backdrop: backdropOf(theme, state?.appearance ?? "Light") }
}

const variablesOf = (backdrop: Backdrop): StyleRecord => {
  const colors = backdropColors(backdrop)
  const average = averageColor(colors)
  const light = backdrop.scheme === "Light"
  const { h, s } = hslOfHex(average)
  // The text takes the hue of the average colour, with its saturation capped so that it stays
  // close to black or white.
  const text = light ? { h, s: Math.min(s, 0.35), l: 0.12 } : { h, s: Math.min(s, 0.3), l: 0.95 }
  return {
    "color-scheme": light ? "light" : "dark",
    "--backdrop": backdropGradient(backdrop),
    "--backdrop-solid": average,
    "--grain": grainOpacity(backdrop.grain).toFixed(3),
    color: "var(--text)",
    "--text": hslText(text),
    "--text-muted": hslText(text, light ? 0.8 : 0.9),
    "--line": "color-mix(in srgb, var(--text) 12%, transparent)",
    "--accent": hslText(accentColor(backdrop)),
    "--focus": "var(--accent)",
    "--palette": hslText(paletteSurface(colors, backdrop.scheme)),
  }
}

/**
 * The key is the object itself: an equal copy is computed anew, and a backdrop changed in place
 * would keep its old variables. Weak keys let unused backdrops be collected.
 */
const known = new WeakMap<Backdrop, StyleRecord>()

/** What an element of class `theme` needs in its style; the style sheet derives every other colour from it. */
export const themeVariables = (backdrop: Backdrop): StyleRecord => {
  const variables = known.get(backdrop) ?? variablesOf(backdrop)
  known.set(backdrop, variables)
  return variables
}

/** For documents that no browser state reaches. */
export const defaultThemeVariables = (scheme: Scheme): StyleRecord => themeVariables(backdropOf(DEFAULT_THEME, scheme))
