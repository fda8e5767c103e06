import { ThemeId } from "../identifiers.ts"
import type { Backdrop, Scheme, Theme } from "./theme.ts"

type Side = readonly [colors: Backdrop["colors"], grain: number]

const backdrop = (scheme: Scheme, [colors, grain]: Side): Backdrop => ({ colors, intensity: 1, grain, scheme })

const preset = (id: string, name: string, light: Side, dark: Side): Theme => ({
  id: ThemeId.make(id),
  name,
  origin: "Preset",
  look: { _tag: "Adaptive", light: backdrop("Light", light), dark: backdrop("Dark", dark) },
})

export const DEFAULT_THEME = preset("vesk", "Ferrune", [["#e9f2ff", "#dce6fa"], 0.08], [["#202c45", "#131b2b"], 0.1])
export const DEFAULT_THEME_ID = DEFAULT_THEME.id

export const PRESET_THEMES: ReadonlyArray<Theme> = [
  DEFAULT_THEME,
  preset("graphite", "Graphite", [["#ededef", "#e0e0e4"], 0.15], [["#27272a", "#18181b"], 0.15]),
  preset("paper", "Paper", [["#f4f0e8", "#e9e3d6"], 0.4], [["#2b2824", "#1b1917"], 0.4]),
  preset("sky", "Sky", [["#e1ecf8", "#cfdaf3"], 0], [["#1d2c46", "#12182b"], 0]),
  preset("ocean", "Ocean", [["#d6ecec", "#cbdcef"], 0], [["#123538", "#121d33"], 0.15]),
  preset("moss", "Moss", [["#e3ecd9", "#d0e1cc"], 0.3], [["#24321f", "#131b15"], 0.3]),
  preset("rose", "Rose", [["#f6e1e3", "#ecd2da"], 0], [["#3c202a", "#20131a"], 0]),
  preset("dusk", "Dusk", [["#e8dff4", "#d9d5f1"], 0], [["#2b2046", "#16122a"], 0.2]),
  preset("sunset", "Sunset", [["#f8e3d0", "#f2d3d8", "#e0d6f0"], 0.15], [["#3f2620", "#351c2c", "#211b38"], 0.2]),
  preset("aurora", "Aurora", [["#d8efe7", "#d5e3f3", "#e4daf2"], 0], [["#113a35", "#15234a", "#2a1a45"], 0.2]),
]

export const PRIVATE_THEME_ID = ThemeId.make("private")
export const PRIVATE_THEME: Theme = {
  id: PRIVATE_THEME_ID,
  name: "Private",
  origin: "Preset",
  look: { _tag: "Fixed", backdrop: backdrop("Dark", [["#25222b", "#131117"], 0.35]) },
}

export const nextProfileTheme = (taken: ReadonlyArray<ThemeId>): ThemeId =>
  PRESET_THEMES.find((theme) => !taken.includes(theme.id))?.id ?? DEFAULT_THEME_ID
