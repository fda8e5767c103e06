import { type Backdrop, DEFAULT_THEME, DEFAULT_THEME_ID, PRESET_THEMES, type Theme, ThemeId } from "@ferrune/protocol"
import { expect, it } from "vitest"
import { activeTheme, addThemes, deleteTheme, editActiveTheme, NO_SAVED_THEMES, savedThemes } from "./themes.ts"

const backdrop: Backdrop = { colors: ["#aabbcc"] as never, intensity: 0.5, grain: 0, scheme: "Light" }
const mine = ThemeId.make("custom-1")

it("turns an edited preset into a theme of the user's own, which then changes in place", () => {
  const once = editActiveTheme(NO_SAVED_THEMES, backdrop, mine)
  expect(activeTheme(once)).toMatchObject({ id: mine, name: `${DEFAULT_THEME.name} Custom`, origin: "Custom" })
  const twice = editActiveTheme(once, { ...backdrop, grain: 1 }, ThemeId.make("custom-2"))
  expect(twice.themes.map((theme) => theme.id)).toEqual([mine])
  expect(activeTheme(twice).look).toMatchObject({ light: { grain: 1 } })
  expect(savedThemes.read(savedThemes.write(twice))).toEqual(twice)
  expect(deleteTheme(twice, mine)).toEqual(NO_SAVED_THEMES)
})

it("replaces imported themes in their place and appends the new ones", () => {
  const theme = (id: string, name: string): Theme => ({ ...DEFAULT_THEME, id: ThemeId.make(id), name, origin: "Arc" })
  const saved = addThemes(NO_SAVED_THEMES, [theme("arc-1", "One"), theme("arc-2", "Two")])
  const names = addThemes(saved, [theme("arc-3", "Three"), theme("arc-1", "First")]).themes.map(({ name }) => name)
  expect(names).toEqual(["First", "Two", "Three"])
})

it("reads an active theme that is gone as the default", () => {
  expect(savedThemes.read('{"themeId":"custom-9","themes":[]}').themeId).toBe(DEFAULT_THEME_ID)
  expect(savedThemes.read(`{"themeId":"${PRESET_THEMES[3]?.id}","themes":[]}`).themeId).toBe(PRESET_THEMES[3]?.id)
})
