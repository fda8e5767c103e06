import { readNumber } from "../../page/numbers.ts"
import type { Till } from "../till.ts"

/** An amount as people type it: 0 when nothing was typed, NaN when it is none. */
export const typedAmount = (text: string): number => {
  const amount = readNumber(text, 0)
  return amount >= 0 && Number.isFinite(amount) ? amount : Number.NaN
}

/** The amount that was typed; `null` after telling the user that it is none. */
export const amountOrNotice = (till: Till, text: string): number | null => {
  const amount = typedAmount(text)
  if (!Number.isNaN(amount)) return amount
  till.toast(`« ${text.trim()} » n'est pas un montant`, "error")
  return null
}
