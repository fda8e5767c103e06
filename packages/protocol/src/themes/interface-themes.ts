import { SCHEME_LIGHTNESS } from "./backdrop.ts"
import { PRIVATE_THEME_ID } from "./preset-themes.ts"
import type { Scheme, Theme, ThemeMode } from "./theme.ts"

/** The themes that a user may pick. */
export const withoutPrivateTheme = (themes: ReadonlyArray<Theme>): ReadonlyArray<Theme> =>
  themes.filter((theme) => theme.id !== PRIVATE_THEME_ID)

export const themeModeOf = ({ look }: Theme): ThemeMode => (look._tag === "Fixed" ? look.backdrop.scheme : "Auto")

export const clampLightness = (lightness: number, scheme: Scheme): number => {
  const { low, high } = SCHEME_LIGHTNESS[scheme]
  return Math.min(high, Math.max(low, lightness))
}
