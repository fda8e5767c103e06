import { Schema } from "effect"
import { ThemeId } from "../identifiers.ts"
import { ThemeColor } from "./theme-color.ts"

export const Fraction = Schema.Finite.check(Schema.isBetween({ minimum: 0, maximum: 1 }))
export type Fraction = typeof Fraction.Type

export const Scheme = Schema.Literals(["Light", "Dark"])
export type Scheme = typeof Scheme.Type

export const MAX_THEME_COLORS = 3

export const Backdrop = Schema.Struct({
  colors: Schema.Array(ThemeColor).check(Schema.isMinLength(1), Schema.isMaxLength(MAX_THEME_COLORS)),
  intensity: Fraction,
  grain: Fraction,
  scheme: Scheme,
})
export type Backdrop = typeof Backdrop.Type

export const ThemeLook = Schema.TaggedUnion({
  Fixed: { backdrop: Backdrop },
  Adaptive: { light: Backdrop, dark: Backdrop },
})
export type ThemeLook = typeof ThemeLook.Type

export const ThemeOrigin = Schema.Literals(["Preset", "Custom", "Arc"])
export type ThemeOrigin = typeof ThemeOrigin.Type

export const Theme = Schema.Struct({
  id: ThemeId,
  name: Schema.String,
  origin: ThemeOrigin,
  look: ThemeLook,
})
export type Theme = typeof Theme.Type

export const ThemeMode = Schema.Literals(["Light", "Auto", "Dark"])
export type ThemeMode = typeof ThemeMode.Type

export const MIN_WINDOW_OPACITY = 0.3

export const WindowTranslucency = Schema.Literals(["Live", "AfterRestart", "Unsupported"])
export type WindowTranslucency = typeof WindowTranslucency.Type

export const clampWindowOpacity = (opacity: number): number =>
  Math.round(Math.min(1, Math.max(MIN_WINDOW_OPACITY, opacity)) * 100) / 100
