import type { VatGroup } from "../records/sale.ts"
import type { Line, Ticket } from "../records/ticket.ts"
import { centsOf, lineTotal, ticketTotal } from "./money.ts"

/** Splits whole cents by weight so that they still add up: the largest remainders get what is left over. */
export const allocateLargestRemainder = (amount: number, weights: ReadonlyArray<number>): Array<number> => {
  const total = Math.abs(Math.round(amount))
  const sign = amount < 0 ? -1 : 1
  const shares = weights.map((weight) => (weight > 0 && Number.isFinite(weight) ? weight : 0))
  const sum = shares.reduce((all, share) => all + share, 0)
  if (sum <= 0) return shares.map((_, at) => (at === 0 ? sign * total : 0))
  const exact = shares.map((share) => (total * share) / sum)
  const whole = exact.map(Math.floor)
  const left = total - whole.reduce((all, share) => all + share, 0)
  const order = exact.map((share, at) => ({ at, rest: share - Math.floor(share) }))
  order.sort((one, other) => other.rest - one.rest || one.at - other.at)
  for (const { at } of order.slice(0, left)) whole[at] = (whole[at] ?? 0) + 1
  return whole.map((share) => sign * share || 0)
}

const rateOf = ({ vat }: Line): number => Number(vat) || 0

/** What a ticket's total holds of each rate, lowest first: a discount is shared out over them. */
export const vatOf = (ticket: Ticket): ReadonlyArray<VatGroup> => {
  const groups = Map.groupBy(ticket.lines, rateOf)
  const rates = [...groups.keys()].sort((one, other) => one - other)
  const sums = rates.map((rate) => (groups.get(rate) ?? []).reduce((sum, line) => sum + centsOf(lineTotal(line)), 0))
  return allocateLargestRemainder(centsOf(ticketTotal(ticket)), sums).map((ttc, at) => {
    const rate = rates[at] ?? 0
    const ht = Math.round(Number((ttc / (1 + rate)).toPrecision(12)))
    return { rate, ttc: ttc / 100, ht: ht / 100, tva: (ttc - ht) / 100 }
  })
}
