/*
 * Checks the theme code mostly through its public index, from presets to the finished CSS
 * variables. Exact strings pin down the look of three presets, so a changed constant in the colour
 * rules shows up here. The remaining tests cover limits and fallbacks: unreadable backdrops,
 * window veils, missing themes, page colours, and the pad with its shuffle.
 */
import { type Backdrop, backdropOf, PRESET_THEMES, type Scheme } from "@ferrune/protocol"
import { describe, expect, test } from "vitest"
import { someState } from "../../../protocol/src/testing.ts"
import { contrastRatio } from "./color-rules.ts"
import {
  backdropColors,
  barColors,
  currentTheme,
  nearestHandle,
  padPoint,
  placeThemeColor,
  rolledColors,
  themeVariables,
  tintScheme,
  tintVariables,
  veilAlpha,
  windowOpacityOf,
} from "./index.ts"

/**
 * Throws when no preset has the name, so a renamed preset fails with that name as the message.
 */
const preset = (name: string, scheme: Scheme): Backdrop => {
  const theme = PRESET_THEMES.find((theme) => theme.name === name)
  if (theme === undefined) throw new Error(name)
  return backdropOf(theme, scheme)
}

/**
 * The full set of variables, compared with toEqual, so a variable added to the output must be
 * added here too. The palette's 21% is the text's capped 35% times 0.6.
 */
const FERRUNE_LIGHT = {
  "color-scheme": "light",
  "--backdrop":
    "radial-gradient(140% 90% at 0% 0%, #e9f2ff, transparent 70%), radial-gradient(140% 90% at 100% 100%, #dce6fa, transparent 70%), linear-gradient(155deg, #e9f2ff, #dce6fa)",
  "--backdrop-solid": "#e3ecfd",
  "--grain": "0.044",
  color: "var(--text)",
  "--text": "hsl(219.2 35.0% 12.0%)",
  "--text-muted": "hsl(219.2 35.0% 12.0% / 0.800)",
  "--line": "color-mix(in srgb, var(--text) 12%, transparent)",
  "--accent": "hsl(220.0 75.0% 46.8%)",
  "--focus": "var(--accent)",
  "--palette": "hsl(219.2 21.0% 98.5%)",
}

/**
 * Three colours take the branch with a flat middle layer. The solid colour is their channel mean:
 * red is (63 + 53 + 33) / 3, rounded to 50, or 32 in hex. The accent sits at the 60% saturation
 * floor for Dark.
 */
const SUNSET_DARK = {
  "color-scheme": "dark",
  "--backdrop":
    "radial-gradient(130% 80% at 0% 0%, #3f2620, transparent 75%), radial-gradient(130% 80% at 100% 100%, #211b38, transparent 75%), linear-gradient(#351c2c, #351c2c)",
  "--backdrop-solid": "#321f2c",
  "--text": "hsl(318.9 23.5% 95.0%)",
  "--accent": "hsl(11.6 60.0% 65.2%)",
  "--palette": "hsl(318.9 14.1% 16.0%)",
}

/**
 * A mid grey at full intensity fits neither scheme, so without overrides both directions of the
 * lightness search are used.
 */
const backdrop = (over: Partial<Backdrop>): Backdrop => ({
  colors: ["#808080"],
  intensity: 1,
  grain: 0,
  scheme: "Light",
  ...over,
})

test("a theme's variables are those it was drawn with", () => {
  expect(themeVariables(preset("Sunset", "Dark"))).toMatchObject(SUNSET_DARK)
  expect(themeVariables(preset("Ferrune", "Light"))).toEqual(FERRUNE_LIGHT)
  // At 6.9% saturation this preset takes the near grey path and keeps the starting lightness of
  // 0.3.
  expect(themeVariables(preset("Graphite", "Light"))).toMatchObject({ "--accent": "hsl(240.0 6.9% 30.0%)" })
})

test("any backdrop is brought to where its text can be read", () => {
  // At intensity 0 only the Light base is left, whatever the colours were.
  expect(backdropColors(backdrop({ colors: ["#123456", "#ff0000"], intensity: 0 }))).toEqual(["#f4f4f3", "#f4f4f3"])
  for (const scheme of ["Light", "Dark"] as const) {
    const [color = "#000000"] = backdropColors(backdrop({ scheme }))
    expect(contrastRatio(color, scheme === "Light" ? "#14171f" : "#f0f2f7")).toBeGreaterThan(7)
  }
})

test("a window is veiled only while it lets the desktop through", () => {
  const opacity = (windowTranslucency: "Live" | "AfterRestart") =>
    windowOpacityOf(someState({ windowOpacity: 0.3, windowTranslucency }))
  // The stored opacity of 0.3 counts only while translucency is live; otherwise, and without a
  // state, the window is opaque.
  expect([opacity("Live"), opacity("AfterRestart"), windowOpacityOf(null)]).toEqual([0.3, 1, 1])
  expect(veilAlpha("Light", 1)).toBe(0)
  // 0.7 * 0.7 / (1 - 0.7 * 0.3) is 0.49 / 0.79, about 0.620.
  expect(veilAlpha("Light", 0.3)).toBeCloseTo(0.62, 3)
  expect(veilAlpha("Dark", 0.3)).toBeCloseTo(0.666, 3)
})

test("a state that names no known theme is drawn in the first one", () => {
  // With no themes to search the default theme is used, yet the state's Dark appearance still
  // applies.
  expect(currentTheme(someState({ themes: [], appearance: "Dark" })).backdrop).toEqual(preset("Ferrune", "Dark"))
})

describe("colours taken from pages", () => {
  // The greys cover both sides of both choices. Their luminances are about 1, 0.32, 0.13 and
  // 0.005: the outer two get translucent text and a wash of the same ink, the inner two opaque
  // text and the opposite wash.
  test.each([
    [
      "#ffffff",
      {
        "--bar-text": "rgb(0 0 0 / 88%)",
        "--bar-muted": "rgb(0 0 0 / 80%)",
        "--bar-hover": "rgb(0 0 0 / 8%)",
        "--bar-scheme": "light",
      },
    ],
    [
      "#999999",
      {
        "--bar-text": "rgb(0 0 0)",
        "--bar-muted": "rgb(0 0 0)",
        "--bar-hover": "rgb(255 255 255 / 8%)",
        "--bar-scheme": "light",
      },
    ],
    ["#666666", { "--bar-text": "rgb(255 255 255)", "--bar-hover": "rgb(0 0 0 / 8%)", "--bar-scheme": "dark" }],
    [
      "#101010",
      { "--bar-text": "rgb(255 255 255 / 88%)", "--bar-hover": "rgb(255 255 255 / 8%)", "--bar-scheme": "dark" },
    ],
  ])("the top bar on %s", (color, variables) => {
    expect(barColors(color)).toMatchObject(variables)
  })

  test("rings are colourful where the icon is, and icons that would vanish are marked", () => {
    // The icon's saturation of about 54% is raised to 55%. Its lightness of 49.4% already suits
    // Light, and is lifted to 60% for Dark.
    expect(tintVariables("#c2503a")).toEqual({
      "--tint-light": "hsl(9.7 55.0% 49.4%)",
      "--tint-dark": "hsl(9.7 55.0% 60.0%)",
    })
    expect(tintVariables("#111111")).toEqual({
      "--tint-light": "hsl(0.0 0.0% 16.0%)",
      "--tint-dark": "hsl(0.0 0.0% 90.0%)",
    })
    // Only the two greys near the ends are marked. The mid grey shows on both schemes, and the
    // pale yellow is saturated enough to be left alone.
    expect(["#fafafa", "#111111", "#808080", "#ffeeaa", null].map(tintScheme)).toEqual([
      "Light",
      "Dark",
      null,
      null,
      null,
    ])
  })
})

describe("the theme editor's pad", () => {
  test("the first colour takes the others along, any other moves alone", () => {
    const colors = ["#e0b3b3", "#b3e0b3"]
    // The bottom edge stands for hue 180 at full saturation, opposite the first colour's hue 0.
    const opposite = { x: 0.5, y: 1 }
    const [first = "", second = ""] = placeThemeColor(colors, 0, opposite, "Light")
    expect(padPoint(first).y).toBeCloseTo(1, 1)
    // The second colour turns by the same 180 degrees, from hue 120 on the right to 300 on the
    // left.
    expect(padPoint(second).x).toBeLessThan(0.5)
    expect(placeThemeColor(colors, 1, opposite, "Light")[0]).toBe(colors[0])
    expect(nearestHandle(colors, padPoint("#b3e0b3"))).toBe(1)
    expect(nearestHandle([], opposite)).toBe(0)
  })

  test("a shuffle gives one to three colours", () => {
    const roll = { hue: 0.5, spread: 0.5, saturation: 0.5 }
    // Counts outside the range are pulled to its ends: 0 gives one colour and 5 gives three.
    expect([0, 2, 5].map((count) => rolledColors(count, "Dark", roll).length)).toEqual([1, 2, 3])
  })
})
