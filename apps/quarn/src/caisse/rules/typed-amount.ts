import { withoutGroups } from "../../page/numbers.ts"

/** More digits are a scanned code. */
const AMOUNT = /^(\d{0,8}(?:[.,]\d*)?)\s*(?:€|eur|euros?)?$/i

/** An amount as people type it, with a comma or a point, and perhaps in euros; NaN for anything else. */
export const readAmount = (text: string): number => {
  const amount = AMOUNT.exec(withoutGroups(text).trim())?.[1]
  return amount === undefined ? Number.NaN : Number(amount.replace(",", "."))
}

/** The same, with 0 for anything else. */
export const typedAmount = (text: string): number => readAmount(text) || 0
