import { expect, test } from "vitest"
import { backdropFor, backdropOf, withEditedBackdrop, withMode } from "./backdrop.ts"
import { hexOfHsl, hslOf, hslOfHex } from "./colour.ts"
import { DEFAULT_THEME, nextProfileTheme, PRESET_THEMES, PRIVATE_THEME } from "./preset-themes.ts"
import { type Backdrop, clampWindowOpacity, type Scheme } from "./theme.ts"

const backdrop = (scheme: Scheme, ...colors: ReadonlyArray<string>): Backdrop => ({
  colors,
  intensity: 0.5,
  grain: 0.2,
  scheme,
})

test("colours survive the way to hue, saturation and lightness and back", () => {
  expect(hslOf({ r: 255, g: 255, b: 0 })).toEqual({ h: 60, s: 1, l: 0.5 })
  const colors = PRESET_THEMES.flatMap((theme) => [
    ...backdropOf(theme, "Light").colors,
    ...backdropOf(theme, "Dark").colors,
  ])
  expect(colors.map((color) => hexOfHsl(hslOfHex(color)))).toEqual(colors)
})

test.each([
  ["#808080", "Light", "Light", "#b3b3b3"],
  ["#808080", "Light", "Dark", "#1a1a1a"],
  ["#808080", "Dark", "Dark", "#575757"],
  ["#808080", "Dark", "Light", "#ededed"],
  ["#ffffff", "Light", "Light", "#ededed"],
  ["#000000", "Light", "Dark", "#1a1a1a"],
  ["#e9f2ff", "Light", "Dark", "#0047ad"],
  ["#203040", "Light", "Dark", "#203040"],
] as const)("%s moves from %s to %s as %s", (color, from, to, moved) => {
  expect(backdropFor(backdrop(from, color), to)).toEqual(backdrop(to, moved))
})

test("an edited backdrop takes the other appearance along", () => {
  const edited = backdrop("Dark", "#203040")
  expect(withEditedBackdrop(DEFAULT_THEME, edited)).toEqual({
    ...DEFAULT_THEME,
    look: { _tag: "Adaptive", light: backdropFor(edited, "Light"), dark: edited },
  })
  expect(withEditedBackdrop(PRIVATE_THEME, edited).look).toEqual({ _tag: "Fixed", backdrop: edited })
})

test("a mode fixes the theme to one appearance or lets it follow the system", () => {
  const current = backdrop("Dark", "#203040")
  expect(withMode(PRIVATE_THEME, current, "Auto").look).toEqual({
    _tag: "Adaptive",
    light: backdropFor(current, "Light"),
    dark: current,
  })
  expect(withMode(DEFAULT_THEME, current, "Light").look).toEqual({
    _tag: "Fixed",
    backdrop: backdropFor(current, "Light"),
  })
})

test("new profiles take the first unused preset", () => {
  const ids = PRESET_THEMES.map((theme) => theme.id)
  expect([nextProfileTheme(ids.slice(0, 2)), nextProfileTheme(ids)]).toEqual(["paper", "vesk"])
})

test("a window never becomes invisible", () => {
  expect([0.1, 1.5, 0.554].map(clampWindowOpacity)).toEqual([0.3, 1, 0.55])
})
