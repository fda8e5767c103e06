import { Schema } from "effect"

export const PaletteMode = Schema.Literals(["NewTab", "CurrentTab", "Split"])
export type PaletteMode = typeof PaletteMode.Type
