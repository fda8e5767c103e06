/*
 * Works out net, tax and gross from whichever of the three is known and a rate in percent. The
 * typed texts become numbers first, and null stands for input without a result.
 */
import { readNumber } from "../page/numbers.ts"

export type VatMode = "ht-to-ttc" | "ttc-to-ht" | "tva-to-total"

export type VatInput = {
  readonly mode: VatMode
  readonly amount: string
  /** A rate in percent, or "custom". */
  readonly rate: string
  readonly customRate: string
}

export type VatResult = { readonly ht: number; readonly tva: number; readonly ttc: number; readonly rate: number }

/**
 * `|| 0` turns NaN into 0, so a custom rate that reads as NaN counts as 0%.
 */
const rateOf = ({ rate, customRate }: VatInput): number => readNumber(rate === "custom" ? customRate : rate) || 0

export const vatResult = (input: VatInput): VatResult | null => {
  const amount = readNumber(input.amount)
  const rate = rateOf(input)
  if (!(Number.isFinite(amount) && Number.isFinite(rate) && amount >= 0 && rate >= 0)) return null
  switch (input.mode) {
    case "ht-to-ttc": {
      const tva = (amount * rate) / 100
      return { ht: amount, tva, ttc: amount + tva, rate }
    }
    case "ttc-to-ht": {
      // 120 at 20% gives 120 / 1.2 = 100, and the tax is what remains, 20.
      const ht = amount / (1 + rate / 100)
      return { ht, tva: amount - ht, ttc: amount, rate }
    }
    case "tva-to-total": {
      // Without tax no net amount can be derived, and the next line would divide by zero.
      if (rate === 0) return null
      // A tax of 20 at 20% gives 20 / 0.2 = 100 net and 120 gross.
      const ht = amount / (rate / 100)
      return { ht, tva: amount, ttc: ht + amount, rate }
    }
    default:
      return input.mode satisfies never
  }
}
