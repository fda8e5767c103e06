import type { Payment } from "../records/sale.ts"
import type { Till } from "../till.ts"

export const methodLabel = ({ settings }: Till, method: string): string => settings.methods[method]?.lbl || method

/** What a payment is called on the screen and on receipts. */
export const paymentLabel = (till: Till, { method }: Pick<Payment, "method">): string => {
  const label = methodLabel(till, method)
  if (method !== "deferred") return label
  if (till.settings.establishment.payReprise === true) return "Reprise acompte / avoir"
  return till.settings.boutique && label === "Sur compte" ? "Crédit / Acompte" : label
}

/** "2026-12-24" as "24/12/2026"; nothing for anything else. */
export const chequeDateShort = (date: string): string => {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(date) ?? []
  return year === undefined ? "" : `${day}/${month}/${year}`
}
