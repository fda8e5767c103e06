import { addPayment, startPaying } from "../payment/collecting.ts"
import type { Payment } from "../records/sale.ts"
import type { Till } from "../till.ts"
import { copyTicket, setTicket, showOrder } from "./current-ticket.ts"
import { takeParked } from "./parked-tickets.ts"

/** Enters payments again that had been agreed on before the ticket was put on hold. */
export const enterAgain = (till: Till, payments: ReadonlyArray<Payment> = []): void => {
  if (payments.length === 0) return
  startPaying(till)
  for (const payment of payments) addPayment(till, payment)
}

/** Takes up an open ticket, with the customer that was kept for it. Answers the payments that were. */
export const takeUpTicket = (till: Till, ticketId: string): ReadonlyArray<Payment> | undefined => {
  const ticket = till.state.register.tickets[ticketId]
  if (ticket === undefined) return undefined
  const parked = till.settings.retail ? takeParked(till, ticketId) : undefined
  if (till.state.ticket?.id !== ticketId) setTicket(till, copyTicket(ticket), parked?.c ?? null)
  showOrder(till)
  return parked?.p ?? []
}

export const reopenTicket = (till: Till, ticketId: string): void => enterAgain(till, takeUpTicket(till, ticketId))
