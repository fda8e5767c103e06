import {
  type Backdrop,
  backdropOf,
  DEFAULT_THEME,
  DEFAULT_THEME_ID,
  PRESET_THEMES,
  PRIVATE_THEME,
  type Scheme,
  Theme,
  ThemeId,
  type ThemeMode,
  withEditedBackdrop,
  withMode,
} from "@ferrune/protocol"
import { Schema } from "effect"
import { recordFile } from "../storage/saved-file.ts"

/** The active theme, and the themes that are the user's own. */
const SavedThemes = Schema.Struct({ themeId: ThemeId, themes: Schema.Array(Theme) })
export type SavedThemes = typeof SavedThemes.Type

export const NO_SAVED_THEMES: SavedThemes = { themeId: DEFAULT_THEME_ID, themes: [] }

export const allThemes = (saved: SavedThemes): ReadonlyArray<Theme> => [
  ...PRESET_THEMES,
  PRIVATE_THEME,
  ...saved.themes,
]

const themeOf = (saved: SavedThemes, id: ThemeId) => allThemes(saved).find((theme) => theme.id === id)

export const activeTheme = (saved: SavedThemes): Theme => themeOf(saved, saved.themeId) ?? DEFAULT_THEME

export const selectTheme = (saved: SavedThemes, id: ThemeId): SavedThemes =>
  themeOf(saved, id) === undefined ? saved : { ...saved, themeId: id }

export const normalize = (saved: SavedThemes): SavedThemes =>
  themeOf(saved, saved.themeId) === undefined ? { ...saved, themeId: DEFAULT_THEME_ID } : saved

/** Changes the user's own theme in place; a preset stays, and its changed copy becomes the active theme. */
const changeActiveTheme = (saved: SavedThemes, change: (theme: Theme) => Theme, newId: ThemeId): SavedThemes => {
  const active = activeTheme(saved)
  if (active.origin === "Preset") {
    const copy: Theme = { ...change(active), id: newId, name: `${active.name} Custom`, origin: "Custom" }
    return { themeId: newId, themes: [...saved.themes, copy] }
  }
  return { ...saved, themes: saved.themes.map((theme) => (theme.id === active.id ? change(theme) : theme)) }
}

export const editActiveTheme = (saved: SavedThemes, backdrop: Backdrop, newId: ThemeId): SavedThemes =>
  changeActiveTheme(saved, (theme) => withEditedBackdrop(theme, backdrop), newId)

export const setActiveThemeMode = (
  saved: SavedThemes,
  appearance: Scheme,
  mode: ThemeMode,
  newId: ThemeId,
): SavedThemes => changeActiveTheme(saved, (theme) => withMode(theme, backdropOf(theme, appearance), mode), newId)

export const deleteTheme = (saved: SavedThemes, id: ThemeId): SavedThemes =>
  normalize({ ...saved, themes: saved.themes.filter((theme) => theme.id !== id) })

export const addThemes = (saved: SavedThemes, imported: ReadonlyArray<Theme>): SavedThemes => {
  const themes = new Map([...saved.themes, ...imported].map((theme) => [theme.id, theme]))
  return { ...saved, themes: [...themes.values()] }
}

export const savedThemes = recordFile("themes.json", {
  schema: SavedThemes,
  missing: NO_SAVED_THEMES,
  read: normalize,
})
