/*
 * Checks the reading of numbers and the calculations behind the tools, without rendering a
 * component. Tables feed in texts as they would be typed, and the results are joined into a short
 * string or rounded before they are compared. A null as the expected value means that the input
 * must give no result. Formatted amounts and conversions go through plain first, because the
 * French formatter uses special blanks that would not equal an ordinary space.
 */
import { expect, test } from "vitest"
import { euros, readNumber } from "../page/numbers.ts"
import { type MarginInput, marginResult, marginVerdict } from "./margin.ts"
import { gainText, gradeOf, paybackText, returnResult } from "./return.ts"
import { type Conversion, converted, FAMILIES, swapped } from "./units.ts"
import { type VatMode, vatResult } from "./vat.ts"

/** Amounts as people type them; the spaces that the French format puts in are no matter of ours. */
const plain = (text: string) => text.replace(/\s/g, " ")

// The row built with euros proves that a formatted amount can be read back, special blanks and
// currency sign included. In "1.234,5" the comma becomes a second point, where parseFloat stops,
// hence 1.234. "12 50" is no group of three digits, so it is refused rather than read as 12. NaN
// can be expected directly because toBe compares with Object.is.
test.each([
  ["12,5", 12.5],
  ["12,5 €", 12.5],
  ["1 200,50", 1200.5],
  [euros(1_234_567.8), 1_234_567.8],
  ["1.234,5", 1.234],
  ["12 abc", 12],
  ["12 50", Number.NaN],
  ["abc", Number.NaN],
  ["", Number.NaN],
])("%j reads %d", (text, number) => expect(readNumber(text)).toBe(number))

// The expected text lists ht, tva, ttc and the rate. The rate is a bare number, so it shows a
// point, as in 7.5, while the amounts show a comma. The last input counts only where the rate is
// "custom": 7.5% of 200 is 15, and a custom rate without a number is expected to act as 0, but a
// negative one gives null.
test.each<[VatMode, string, string, string, string | null]>([
  ["ht-to-ttc", "100", "20", "", "100,00 € 20,00 € 120,00 € 20"],
  ["ht-to-ttc", "12,5", "0", "", "12,50 € 0,00 € 12,50 € 0"],
  ["ttc-to-ht", "100", "20", "", "83,33 € 16,67 € 100,00 € 20"],
  ["ttc-to-ht", "0", "20", "", "0,00 € 0,00 € 0,00 € 20"],
  ["tva-to-total", "20", "20", "", "100,00 € 20,00 € 120,00 € 20"],
  ["tva-to-total", "20", "0", "", null],
  ["ht-to-ttc", "200", "custom", "7,5", "200,00 € 15,00 € 215,00 € 7.5"],
  ["ht-to-ttc", "200", "custom", "", "200,00 € 0,00 € 200,00 € 0"],
  ["ht-to-ttc", "200", "custom", "-1", null],
  ["ht-to-ttc", "200", "custom", "7,5 ?", "200,00 € 15,00 € 215,00 € 7.5"],
  ["ht-to-ttc", "200", "custom", "?", "200,00 € 0,00 € 200,00 € 0"],
  ["ht-to-ttc", "-5", "20", "", null],
  ["ht-to-ttc", "Infinity", "20", "", null],
])("VAT %s of %s at %s%s", (mode, amount, rate, customRate, expected) => {
  const result = vatResult({ mode, amount, rate, customRate })
  // A null result skips the formatting and is compared as null.
  expect(result && plain(`${[result.ht, result.tva, result.ttc].map(euros).join(" ")} ${result.rate}`)).toBe(expected)
})

/**
 * Blank fields for the rows to fill in. The mode is left out, so the row type has to demand it.
 */
const noPrices: Omit<MarginInput, "mode"> = {
  selling: "",
  pricesCost: "",
  marginCost: "",
  margin: "",
  markupCost: "",
  markup: "",
}

// The three numbers are selling price, profit and margin. The row in margin mode that has an empty
// cost but filled prices proves that a mode reads only its own fields. The rows around a margin of
// 100 and a coefficient of 0 hold the limits past which there is no selling price.
test.each<[Partial<MarginInput> & Pick<MarginInput, "mode">, readonly [number, number, number] | null]>([
  [{ mode: "prices", selling: "100", pricesCost: "60" }, [100, 40, 40]],
  [{ mode: "prices", selling: "60", pricesCost: "60" }, [60, 0, 0]],
  [{ mode: "prices", selling: "50", pricesCost: "60" }, null],
  [{ mode: "prices", selling: "50", pricesCost: "0" }, null],
  [{ mode: "margin", marginCost: "60", margin: "40" }, [100, 40, 40]],
  [{ mode: "margin", marginCost: "60", margin: "99,9" }, [60_000, 59_940, 99.9]],
  [{ mode: "margin", marginCost: "60", margin: "100" }, null],
  [{ mode: "margin", marginCost: "", margin: "40", selling: "100", pricesCost: "60" }, null],
  [{ mode: "markup", markupCost: "60", markup: "2" }, [120, 60, 50]],
  [{ mode: "markup", markupCost: "60", markup: "0" }, null],
  [{ mode: "markup", markupCost: "60", markup: "-1" }, null],
])("margin of %o", (input, expected) => {
  const result = marginResult({ ...noPrices, ...input })
  // Rounded to six places because dividing by 1 - 0.999 needn't give exactly 60000 in floating
  // point. toFixed returns text, so Number turns it back.
  const rounded = result && [result.selling, result.profit, result.margin].map((value) => Number(value.toFixed(6)))
  expect(rounded).toEqual(expected)
})

test("a margin gets the verdict whose range it reaches", () => {
  // Uses the exact bounds, to show that each belongs to the better verdict, and 9.99 to fall just
  // below the lowest. Only the word before the comma is compared.
  expect([50, 30, 20, 10, 9.99].map((margin) => marginVerdict(margin).split(",")[0])).toEqual([
    "Excellente",
    "Très bonne",
    "Bonne",
    "Moyenne",
    "Faible",
  ])
})

// Each expected text joins gain, grade and payback. Unreadable or empty costs count as 0 and
// months as 1, so "?" and "un" give the same as the row with an empty text and "1". Months of 0
// count as 1 too, while -12 leads to "∞". The row with 9996 pins the grade of a tiny loss that
// rounds to -0.0%.
test.each([
  ["10000", "15000", "2000", "12", "+30.0% Bon 9.2 mois"],
  ["10000", "25000", "", "1", "+150.0% Excellent 12 jours"],
  ["10 000", "20 000", "", "", "+100.0% Excellent 15 jours"],
  ["10000", "15000", "2000 €", "12 mois", "+30.0% Bon 9.2 mois"],
  ["10000", "25000", "?", "un", "+150.0% Excellent 12 jours"],
  ["10000", "5000", "", "0", "-50.0% Mauvais 2.0 mois"],
  ["10000", "10000", "", "24", "+0.0% Moyen 2.0 ans"],
  ["10000", "9996", "", "-12", "-0.0% Mauvais ∞"],
  ["10000", "2000", "2000", "12", "-100.0% Mauvais ∞"],
  ["0", "2000", "", "12", null],
  ["10000", "", "", "12", null],
])("return on %s that brings %s, costs %s, in %s months", (investment, revenue, costs, months, expected) => {
  const result = returnResult({ investment, revenue, costs, months })
  const shown = result && [gainText(result.gain), gradeOf(result.gain).name.split(",")[0], paybackText(result.payback)]
  // The optional call gives undefined for a null result, which is turned back into null to match
  // the table.
  expect(shown?.join(" ") ?? null).toBe(expected)
})

/**
 * Finds the family from a unit alone, which works as long as no code occurs in two families.
 */
const family = (unit: string) => {
  const found = FAMILIES.find(({ units }) => units.some(({ code }) => code === unit))
  // A mistyped unit in a row fails here with its name instead of passing undefined on.
  if (found === undefined) throw new Error(`No family has the unit ${unit}`)
  return found
}

// -40 is where Celsius and Fahrenheit meet, and 0 K tests the offset without a factor. One mm3 is
// 0.000000001 m3, less than the six decimals shown, so "0" is expected.
test.each<[Conversion, string | null]>([
  [{ value: "1", from: "m", to: "ft" }, "3,28084"],
  [{ value: "12,5", from: "km", to: "m" }, "12 500"],
  [{ value: "1000", from: "kg", to: "lb" }, "2 204,62442"],
  [{ value: "-40", from: "c", to: "f" }, "-40"],
  [{ value: "0", from: "k", to: "c" }, "-273,15"],
  [{ value: "100", from: "l", to: "gal" }, "26,417218"],
  [{ value: "1", from: "mm3", to: "m3" }, "0"],
  [{ value: "abc", from: "ha", to: "ac" }, null],
])("%o converts to %s", (conversion, expected) => {
  const shown = converted(family(conversion.from), conversion)
  expect(shown && plain(shown)).toBe(expected)
})

test("swapping goes on from the shown result, or only exchanges the units", () => {
  // The new value is the shown "2 204,62442" without its blank and with a point for the comma, not
  // the unrounded quotient.
  expect(swapped(family("kg"), { value: "1000", from: "kg", to: "lb" })).toEqual({
    value: "2204.62442",
    from: "lb",
    to: "kg",
  })
  // Without a number there is no result to go on from, so the typed text stays.
  expect(swapped(family("kg"), { value: "", from: "kg", to: "lb" })).toEqual({ value: "", from: "lb", to: "kg" })
})
