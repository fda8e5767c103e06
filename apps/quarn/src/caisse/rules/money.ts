/*
 * Works out what a ticket costs, in euros rounded to the cent. Lines add up to a subtotal, the
 * discount is taken from that, and the total is what remains. Unreadable or infinite amounts count
 * as zero where they pass through `numberOf`.
 */
import type { Line, Ticket } from "../records/ticket.ts"

type Priced = Pick<Ticket, "lines" | "discount">

const numberOf = (amount: unknown): number => {
  const number = Number(amount)
  return Number.isFinite(number) ? number : 0
}

export const centsOf = (euros: unknown): number => Math.round(numberOf(euros) * 100)

/** Rounds to the cent. */
export const r2 = (euros: unknown): number => centsOf(euros) / 100

const frenchAmount = new Intl.NumberFormat("fr-FR", { minimumFractionDigits: 2, maximumFractionDigits: 2 })

/** "1 234,50 €" */
export const eur = (euros: unknown): string => `${frenchAmount.format(numberOf(euros))} €`

/** Whether all that is due is paid. Sums of cents can miss it by a rounding error. */
export const covers = (paid: number, due: number): boolean => paid + 0.001 >= due

export const lineTotal = (line: Pick<Line, "unit" | "qty">): number => r2(line.unit * line.qty)

/**
 * Rounds once, after adding, so it can differ from the sum of `lineTotal`: three lines at 0.104
 * make 0.31, not 0.30.
 */
export const ticketSubtotal = ({ lines }: Pick<Ticket, "lines">): number =>
  r2(lines.reduce((sum, { unit, qty }) => sum + unit * qty, 0))

/** A share of some cents, rounded to whole ones. */
const percentOf = (cents: number, percent: unknown): number =>
  Math.round(Number(((cents * Math.min(100, Math.max(0, numberOf(percent)))) / 100).toPrecision(12)))

export const ticketDiscount = (ticket: Priced): number => {
  const { discount } = ticket
  if (discount === null || discount === undefined) return 0
  const subtotal = ticketSubtotal(ticket)
  // Works in whole cents: 10% of 0.35 is 3.5 cents, which rounds to 4 and gives 0.04.
  if (discount.type === "pct") return percentOf(centsOf(subtotal), discount.value) / 100
  // An amount above the subtotal is cut to it: 50 off 30 takes 30.
  return r2(Math.min(subtotal, Math.max(0, numberOf(discount.value))))
}

export const ticketTotal = (ticket: Priced): number => r2(ticketSubtotal(ticket) - ticketDiscount(ticket))
