/*
 * Feeds typed strings to the outcome functions, so that parsing, arithmetic and French formatting
 * are checked together. `shown` drops the labels and evens out the blanks, since the French format
 * puts non-breaking ones into amounts.
 */
import { describe, expect, test } from "vitest"
import { marginOutcome, returnOutcome, vatOutcome } from "./calculators.tsx"

/** Blanks as people type them. */
const shown = (outcome: ReturnType<typeof vatOutcome>) =>
  typeof outcome === "string" ? outcome : outcome.map(([, value]) => value.replace(/\s/g, " ")).join(" | ")

// In the fourth row 12.5 × 5.5 / 100 gives 0.6875, and each amount is rounded only when shown:
// 0,69 and 13,19. "1.234,5" is refused because its comma becomes a second point.
test.each([
  ["ht-to-ttc", "100", "20", "100,00 € | 20,00 € | 120,00 €"],
  ["ttc-to-ht", "120", "20", "100,00 € | 20,00 € | 120,00 €"],
  ["tva-to-total", "20", "20", "100,00 € | 20,00 € | 120,00 €"],
  ["ht-to-ttc", " 12,5 ", "5.5", "12,50 € | 0,69 € | 13,19 €"],
  ["tva-to-total", "20", "0", "Vérifiez le montant et le taux."],
  ["ht-to-ttc", "1.234,5", "20", "Vérifiez le montant et le taux."],
  ["ht-to-ttc", "-5", "20", "Vérifiez le montant et le taux."],
  ["ht-to-ttc", "", "20", "Saisissez un montant."],
] as const)("VAT %s of %j at %j", (mode, amount, rate, expected) => {
  expect(shown(vatOutcome(mode, { amount, rate }))).toBe(expected)
})

describe("margin and return", () => {
  const roi = (invested: string, revenue: string, charges = "0", months = "12") =>
    shown(returnOutcome({ invested, revenue, charges, months }))

  // The first return gains 1600 − 400 = 1200 in 12 months, so 1000 is back after 1000 × 12 / 1200
  // = 10 months.
  test.each([
    [shown(marginOutcome({ cost: "80", sale: "100" })), "20,00 € | 20 % | 25 %"],
    [shown(marginOutcome({ cost: "80", sale: "79" })), "Coût positif et vente au moins égale au coût requis."],
    [roi("1000", "1600", "400"), "20 % | 200,00 € | 10 mois"],
    [roi("1000", "400", "400"), "-100 % | -1 000,00 € | Aucun"],
    [roi("1000", "1600", ""), "Vérifiez les montants."],
    [roi("1000", ""), "Indiquez les montants en euros."],
    [roi("0", "10"), "Investissement et durée positifs requis."],
  ])("%s", (outcome, expected) => expect(outcome).toBe(expected))
})
