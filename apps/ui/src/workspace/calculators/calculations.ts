export type VatMode = "ht-to-ttc" | "ttc-to-ht" | "tva-to-total"

const DIGITS = /^\d+(?:\.\d+)?$/

/** A typed amount that isn't negative, with a point or a comma; nothing for any other text. */
export const parseAmount = (text: string): number | undefined => {
  const typed = text.trim().replace(",", ".")
  const amount = Number(typed)
  return DIGITS.test(typed) && Number.isFinite(amount) ? amount : undefined
}

export const vatOf = (mode: VatMode, amount: number, rate: number) => {
  if (mode === "ht-to-ttc") {
    const tva = (amount * rate) / 100
    return { ht: amount, tva, ttc: amount + tva }
  }
  if (mode === "ttc-to-ht") {
    const ht = amount / (1 + rate / 100)
    return { ht, tva: amount - ht, ttc: amount }
  }
  if (rate === 0) return undefined
  const ht = amount / (rate / 100)
  return { ht, tva: amount, ttc: ht + amount }
}

export const marginOf = (cost: number, sale: number) => {
  if (cost <= 0 || sale < cost || !Number.isFinite(cost + sale)) return undefined
  const profit = sale - cost
  return { profit, share: (100 * profit) / sale, markup: (100 * profit) / cost }
}

/** `months` is the time until the money is back; there is none without a gain. */
export const returnOf = (invested: number, revenue: number, charges: number, months: number) => {
  if (invested <= 0 || months <= 0 || !Number.isFinite(invested + revenue + charges + months)) return undefined
  const gain = revenue - charges
  const net = gain - invested
  return { net, percent: (net * 100) / invested, months: gain > 0 ? (invested * months) / gain : undefined }
}
