/*
 * Turns the typed texts of the chosen mode into selling price, cost, profit and margin, or into
 * null when they don't make a usable pair. Each mode first finds a selling price and a cost, then
 * ofPrices checks both and derives the rest. marginVerdict puts the margin into words.
 */
import { readNumber } from "../page/numbers.ts"

export type MarginMode = "prices" | "margin" | "markup"

/** Each mode keeps what was typed into its own fields. */
export type MarginInput = {
  readonly mode: MarginMode
  readonly selling: string
  readonly pricesCost: string
  readonly marginCost: string
  readonly margin: string
  readonly markupCost: string
  readonly markup: string
}

export type MarginResult = {
  readonly selling: number
  readonly cost: number
  readonly profit: number
  /** The profit's share of the selling price, in percent. */
  readonly margin: number
}

/**
 * Gives null for zero, negative and NaN prices, as comparisons with NaN are false. 100 and 60 give
 * a profit of 40 and a margin of 40. A loss passes here; the caller decides about it.
 */
const ofPrices = (selling: number, cost: number): MarginResult | null => {
  const profit = selling - cost
  return selling > 0 && cost > 0 ? { selling, cost, profit, margin: (profit / selling) * 100 } : null
}

export const marginResult = (input: MarginInput): MarginResult | null => {
  switch (input.mode) {
    case "prices": {
      const result = ofPrices(readNumber(input.selling), readNumber(input.pricesCost))
      // This mode refuses a selling price below the cost but keeps a profit of exactly 0.
      return result !== null && result.profit >= 0 ? result : null
    }
    case "margin": {
      const cost = readNumber(input.marginCost)
      const margin = readNumber(input.margin)
      // Written as a negation so that NaN is refused too. At 100 the next step would divide by
      // zero.
      if (!(margin >= 0 && margin < 100)) return null
      const result = ofPrices(cost / (1 - margin / 100), cost)
      // Puts the typed margin back, since the one recomputed from the prices may be off by a
      // floating-point error.
      return result && { ...result, margin }
    }
    case "markup": {
      const cost = readNumber(input.markupCost)
      // A coefficient of 2 on a cost of 60 gives 120 and a margin of 50; a coefficient of 0 gives
      // a selling price of 0, hence null.
      return ofPrices(cost * readNumber(input.markup), cost)
    }
    default:
      return input.mode satisfies never
  }
}

/**
 * Must run from the highest bound down, because the first bound that the margin reaches wins.
 */
const VERDICTS: ReadonlyArray<readonly [least: number, verdict: string]> = [
  [50, "Excellente, Marge très confortable"],
  [30, "Très bonne, Marge saine"],
  [20, "Bonne, Marge correcte"],
  [10, "Moyenne, Marge acceptable"],
]

export const marginVerdict = (margin: number): string =>
  VERDICTS.find(([least]) => margin >= least)?.[1] ?? "Faible, Risque de non-rentabilité"
