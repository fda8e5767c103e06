import { Schema } from "effect"

export const ThemeColor = Schema.String.check(Schema.isPattern(/^#[0-9a-f]{6}$/))
export type ThemeColor = typeof ThemeColor.Type
