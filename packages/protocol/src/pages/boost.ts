import { Schema } from "effect"
import { BoostId } from "../identifiers.ts"
import { boostHostOf, coversHost } from "./boost-host.ts"

export const BoostFont = Schema.Literals(["Original", "Sans", "Serif", "Mono", "Rounded"])
export type BoostFont = typeof BoostFont.Type
export const BOOST_FONTS = BoostFont.literals

export const BoostColors = Schema.Literals(["Original", "Dark", "Grayscale", "Sepia"])
export type BoostColors = typeof BoostColors.Type
export const BOOST_COLORS = BoostColors.literals

export const BoostTint = Schema.Literals(["None", "Rose", "Amber", "Lime", "Sky", "Violet"])
export type BoostTint = typeof BoostTint.Type
export const BOOST_TINTS = BoostTint.literals

/** The fonts that each choice names, the first one that is there. */
export const BOOST_FAMILIES: Readonly<Record<Exclude<BoostFont, "Original">, string>> = {
  Sans: '-apple-system, BlinkMacSystemFont, "Helvetica Neue", Arial, sans-serif',
  Serif: '"New York", "Iowan Old Style", Charter, Georgia, serif',
  Mono: '"SF Mono", ui-monospace, Menlo, monospace',
  Rounded: 'ui-rounded, "SF Pro Rounded", Nunito, system-ui, sans-serif',
}

export const BOOST_TINT_COLORS: Readonly<Record<Exclude<BoostTint, "None">, string>> = {
  Rose: "#ffc2cf",
  Amber: "#ffd99a",
  Lime: "#d4f5a3",
  Sky: "#b8dcff",
  Violet: "#d8c8ff",
}

export const Boost = Schema.Struct({
  id: BoostId,
  host: Schema.String,
  enabled: Schema.Boolean,
  css: Schema.String,
  js: Schema.String,
  zaps: Schema.Array(Schema.String),
  font: BoostFont,
  colors: BoostColors,
  tint: BoostTint,
})
export type Boost = typeof Boost.Type

export const BoostChange = Schema.Struct({
  enabled: Schema.optionalKey(Schema.Boolean),
  css: Schema.optionalKey(Schema.String),
  js: Schema.optionalKey(Schema.String),
  zaps: Schema.optionalKey(Schema.Array(Schema.String)),
  font: Schema.optionalKey(BoostFont),
  colors: Schema.optionalKey(BoostColors),
  tint: Schema.optionalKey(BoostTint),
})
export type BoostChange = typeof BoostChange.Type

export const emptyBoost = (id: BoostId, host: string): Boost => ({
  id,
  host,
  enabled: true,
  css: "",
  js: "",
  zaps: [],
  font: "Original",
  colors: "Original",
  tint: "None",
})

export const changedBoost = (boost: Boost, change: BoostChange): Boost => ({
  ...boost,
  ...change,
  id: boost.id,
  host: boost.host,
})

/** The boost, enabled or not, of the narrowest site that covers an address. */
export const boostFor = (boosts: ReadonlyArray<Boost>, address: string): Boost | undefined => {
  const host = boostHostOf(address)
  if (host === null) return undefined
  return boosts
    .filter((boost) => coversHost(boost.host, host))
    .toSorted((a, b) => b.host.length - a.host.length)
    .at(0)
}

export const boostJsOf = (boost: Boost | undefined): string => (boost?.enabled ? boost.js.trim() : "")
