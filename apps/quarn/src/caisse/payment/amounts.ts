import type { PayState } from "../records/payment.ts"
import type { Ticket } from "../records/ticket.ts"
import { r2, ticketSubtotal, ticketTotal } from "../rules/money.ts"
import { typedAmount } from "../rules/typed-amount.ts"
import type { Till } from "../till.ts"

export const newPayState = (covers: number): PayState => ({
  payments: [],
  tip: 0,
  splitMode: "full",
  splitN: covers || 2,
  entry: "",
  claimed: {},
  sel: {},
  redeem: null,
})

export interface PayAmounts {
  /** The ticket with its tip. */
  readonly due: number
  readonly loyalty: number
  readonly toCollect: number
  readonly paid: number
  readonly remaining: number
  /** More than there is to collect: the customer gets it back before the ticket can be settled. */
  readonly excess: number
  readonly settled: boolean
}

export const payAmounts = (ticket: Ticket, pay: PayState): PayAmounts => {
  const due = r2(ticketTotal(ticket) + pay.tip)
  const loyalty = Math.min(due, r2(pay.redeem?.eur ?? 0))
  const toCollect = Math.max(0, r2(due - loyalty))
  const paid = r2(pay.payments.reduce((sum, { amount }) => sum + amount, 0))
  const remaining = Math.max(0, r2(toCollect - paid))
  const excess = Math.max(0, r2(paid - toCollect))
  return { due, loyalty, toCollect, paid, remaining, excess, settled: remaining === 0 && excess === 0 }
}

/** What the chosen lines cost with their part of the ticket's discount. */
export const selectedShare = (ticket: Ticket, { sel }: PayState): number => {
  const subtotal = ticketSubtotal(ticket)
  if (subtotal <= 0) return 0
  const chosen = ticket.lines.filter(({ lineId }) => sel[lineId])
  const sum = chosen.reduce((all, { unit, qty }) => all + unit * qty, 0)
  return r2((sum * ticketTotal(ticket)) / subtotal)
}

const itemPart = (ticket: Ticket, pay: PayState, remaining: number): number => {
  // The last payment takes what rounding left over.
  const last = ticket.lines.every(({ lineId }) => pay.claimed[lineId] || pay.sel[lineId])
  return last ? remaining : selectedShare(ticket, pay)
}

/** The last of several equal parts takes what rounding left over. */
const equalPart = (toCollect: number, parts: number, remaining: number): number => {
  const part = r2(toCollect / parts)
  return remaining <= r2(toCollect - part * (parts - 1)) ? remaining : part
}

/** What the next payment collects, as the bill is split. */
export const partToCollect = (ticket: Ticket, pay: PayState): number => {
  const { remaining, toCollect } = payAmounts(ticket, pay)
  const parts = {
    full: () => remaining,
    equal: () => equalPart(toCollect, pay.splitN, remaining),
    amount: () => r2(Math.max(0, typedAmount(pay.entry))) || remaining,
    item: () => itemPart(ticket, pay, remaining),
  }
  return Math.min(parts[pay.splitMode](), remaining)
}

/** The ticket being paid with its payments so far. */
export const beingPaid = ({ state }: Till): { readonly ticket: Ticket; readonly pay: PayState } | null =>
  state.ticket === null || state.pay === null ? null : { ticket: state.ticket, pay: state.pay }

/** What is still to pay; 0 when nothing is being paid. */
export const remainingDue = (till: Till): number => {
  const paying = beingPaid(till)
  return paying === null ? 0 : payAmounts(paying.ticket, paying.pay).remaining
}
