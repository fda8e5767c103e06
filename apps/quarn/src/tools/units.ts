/*
 * Holds the tables of units and converts typed values within one family. Units with a factor go
 * through the family's base unit, while temperatures go through Celsius with a formula each way.
 * converted reads the text, converts it and formats the result in the French way, and swapped
 * takes that shown result as the next input. The same tables supply the titles, icons, choices and
 * frequent pairs for the view.
 */
import type { PageIconName } from "../page/icons.tsx"
import { readNumber } from "../page/numbers.ts"

/**
 * The code identifies the unit within its family: conversions look it up and a conversion stores
 * it, so changing one means changing start and pairs as well.
 */
type Unit = {
  readonly code: string
  readonly name: string
  /** How many of the family's base unit it is; temperatures have formulas instead. */
  readonly factor: number
}

type FrequentPair = {
  readonly from: string
  readonly to: string
  readonly title: string
  /**
   * Fixed text for display, rounded by hand; it isn't derived from the factors.
   */
  readonly example: string
}

export type FamilyId = "length" | "weight" | "temperature" | "area" | "volume"

export type Family = {
  readonly id: FamilyId
  readonly title: string
  readonly icon: PageIconName
  readonly units: ReadonlyArray<Unit>
  /**
   * Both must be codes from units. The type only asks for strings, so a wrong code isn't caught on
   * compiling.
   */
  readonly start: readonly [from: string, to: string]
  readonly pairs: ReadonlyArray<FrequentPair>
}

/**
 * Turns short rows into units and adds the code to the name, so "Mètre" with code m is shown as
 * "Mètre (m)".
 */
const units = (...rows: ReadonlyArray<readonly [code: string, name: string, factor: number]>): ReadonlyArray<Unit> =>
  rows.map(([code, name, factor]) => ({ code, name: `${name} (${code})`, factor }))

const pair = (from: string, to: string, title: string, example: string): FrequentPair => ({ from, to, title, example })

/**
 * The order of families and units is the order in which the view offers them. Within a family all
 * factors must refer to the same base, the unit with factor 1: metre, kilogram, square metre and
 * cubic metre. The factors of 1 for temperatures only fill the field and take no part in the
 * conversion. Codes such as m, m2 and m3 differ between families, which lets a family be found by
 * its unit.
 */
export const FAMILIES: ReadonlyArray<Family> = [
  {
    id: "length",
    title: "Longueur",
    icon: "length",
    units: units(
      ["mm", "Millimètre", 0.001],
      ["cm", "Centimètre", 0.01],
      ["m", "Mètre", 1],
      ["km", "Kilomètre", 1000],
      ["in", "Pouce", 0.0254],
      ["ft", "Pied", 0.3048],
      ["yd", "Yard", 0.9144],
      ["mi", "Mile", 1609.344],
    ),
    start: ["m", "ft"],
    pairs: [
      pair("m", "ft", "Mètres → Pieds", "1 m = 3,28 ft"),
      pair("km", "mi", "Kilomètres → Miles", "1 km = 0,62 mi"),
      pair("cm", "in", "Centimètres → Pouces", "1 cm = 0,39 in"),
    ],
  },
  {
    id: "weight",
    title: "Poids",
    icon: "weight",
    units: units(
      ["mg", "Milligramme", 0.000001],
      ["g", "Gramme", 0.001],
      ["kg", "Kilogramme", 1],
      ["t", "Tonne", 1000],
      ["oz", "Once", 0.0283495],
      ["lb", "Livre", 0.453592],
      ["st", "Stone", 6.35029],
    ),
    start: ["kg", "lb"],
    pairs: [
      pair("kg", "lb", "Kilogrammes → Livres", "1 kg = 2,2 lb"),
      pair("g", "oz", "Grammes → Onces", "1 g = 0,035 oz"),
      pair("t", "lb", "Tonnes → Livres", "1 t = 2204,62 lb"),
    ],
  },
  {
    id: "temperature",
    title: "Température",
    icon: "temperature",
    units: units(["c", "Celsius", 1], ["f", "Fahrenheit", 1], ["k", "Kelvin", 1]),
    start: ["c", "f"],
    pairs: [
      pair("c", "f", "Celsius → Fahrenheit", "20°C = 68°F"),
      pair("f", "c", "Fahrenheit → Celsius", "68°F = 20°C"),
      pair("c", "k", "Celsius → Kelvin", "20°C = 293,15 K"),
    ],
  },
  {
    id: "area",
    title: "Surface",
    icon: "area",
    units: units(
      ["mm2", "Millimètre carré", 0.000001],
      ["cm2", "Centimètre carré", 0.0001],
      ["m2", "Mètre carré", 1],
      ["km2", "Kilomètre carré", 1000000],
      ["in2", "Pouce carré", 0.00064516],
      ["ft2", "Pied carré", 0.092903],
      ["yd2", "Yard carré", 0.836127],
      ["ac", "Acre", 4046.86],
      ["ha", "Hectare", 10000],
    ),
    start: ["m2", "ft2"],
    pairs: [
      pair("m2", "ft2", "Mètres² → Pieds²", "1 m² = 10,76 ft²"),
      pair("ha", "ac", "Hectares → Acres", "1 ha = 2,47 ac"),
      pair("km2", "m2", "km² → Mètres²", "1 km² = 1 000 000 m²"),
    ],
  },
  {
    id: "volume",
    title: "Volume",
    icon: "volume",
    units: units(
      ["mm3", "Millimètre cube", 0.000000001],
      ["cm3", "Centimètre cube", 0.000001],
      ["m3", "Mètre cube", 1],
      ["l", "Litre", 0.001],
      ["ml", "Millilitre", 0.000001],
      ["in3", "Pouce cube", 0.0000163871],
      ["ft3", "Pied cube", 0.0283168],
      ["yd3", "Yard cube", 0.764555],
      ["gal", "Gallon US", 0.00378541],
      ["qt", "Quart US", 0.000946353],
      ["pt", "Pinte US", 0.000473176],
    ),
    start: ["l", "gal"],
    pairs: [
      pair("l", "gal", "Litres → Gallons", "1 L = 0,26 gal"),
      pair("m3", "ft3", "Mètres³ → Pieds³", "1 m³ = 35,31 ft³"),
      pair("ml", "in3", "ml → Pouces³", "1 ml = 0,061 in³"),
    ],
  },
]

/**
 * The value stays the text that was typed, so unfinished input such as "12," survives; it is read
 * as a number only when converting.
 */
export type Conversion = { readonly value: string; readonly from: string; readonly to: string }

/**
 * The first half of a temperature conversion, keyed by unit code. With Celsius in the middle, a
 * further scale needs one formula here and one in fromCelsius, not one for each pair.
 */
const celsiusOf: Readonly<Record<string, (value: number) => number>> = {
  c: (value) => value,
  // The offset goes before the scaling: 68 gives 36 * 5 / 9 = 20.
  f: (value) => ((value - 32) * 5) / 9,
  k: (value) => value - 273.15,
}
const fromCelsius: Readonly<Record<string, (celsius: number) => number>> = {
  c: (celsius) => celsius,
  // The inverse order, scaling before the offset: 20 gives 36 + 32 = 68.
  f: (celsius) => (celsius * 9) / 5 + 32,
  k: (celsius) => celsius + 273.15,
}

/**
 * Takes unrounded numbers and returns one; rounding happens only in the format.
 */
const convert = (family: Family, value: number, from: string, to: string): number => {
  // Has to come before the factors, as temperatures differ by an offset too. An unknown source
  // code is taken as Celsius, and an unknown target gives the value back unchanged.
  if (family.id === "temperature") return fromCelsius[to]?.(celsiusOf[from]?.(value) ?? value) ?? value
  // A code that the family doesn't have counts as the base unit instead of failing.
  const factor = (code: string) => family.units.find((unit) => unit.code === code)?.factor ?? 1
  // To the base unit and out again: 12.5 km is 12.5 * 1000 / 1 = 12500 m.
  return (value * factor(from)) / factor(to)
}

/**
 * Rounds to at most six decimals and drops trailing zeros. The sign setting leaves the minus off a
 * negative zero, so a tiny negative result that rounds to nothing reads "0".
 */
const format = new Intl.NumberFormat("fr-FR", { maximumFractionDigits: 6, signDisplay: "negative" })

/** As it is shown; null for a text that holds no number. */
export const converted = (family: Family, { value, from, to }: Conversion): string | null => {
  const number = readNumber(value)
  // Only NaN means that there is no number; testing for a falsy value would also drop a typed 0,
  // which is valid and turns 0 K into -273,15.
  return Number.isNaN(number) ? null : format.format(convert(family, number, from, to))
}

/** The other way round, from what is shown. */
export const swapped = (family: Family, conversion: Conversion): Conversion => {
  const shown = converted(family, conversion)
  // Undoes the French format so that the field holds a plain number: the group blanks go, which \s
  // matches though they are no ordinary spaces, and the comma becomes a point. "2 204,62442"
  // becomes "2204.62442". The next conversion starts from this rounded value. Without a result the
  // typed text is kept.
  const value = shown === null ? conversion.value : shown.replace(/\s/g, "").replace(",", ".")
  return { value, from: conversion.to, to: conversion.from }
}
