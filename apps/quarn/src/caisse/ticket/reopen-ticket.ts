import { addPayment, startPaying } from "../payment/collecting.ts"
import type { Payment } from "../records/sale.ts"
import type { Till } from "../till.ts"
import { takeUpTicket } from "./current-ticket.ts"
import { takeParked } from "./parked-tickets.ts"

/**
 * Takes up an open ticket with the customer it was parked with, and answers the payments that were agreed on. `null`: it is
 * open no more.
 */
export const reopenTicket = (till: Till, ticketId: string): ReadonlyArray<Payment> | null => {
  const { register, ticket, leavingTickets } = till.state
  const open = register.tickets[ticketId]
  if (open === undefined || leavingTickets.has(ticketId)) return null
  const parked = till.settings.retail ? takeParked(till, ticketId) : undefined
  const isCurrent = ticket?.id === ticketId
  takeUpTicket(till, open)
  if (parked !== undefined) till.state.heldTicket = ticketId
  if (!isCurrent) till.state.client = parked?.c ?? null
  till.render()
  return parked?.p ?? []
}

/** Enters payments again that waited with their ticket. */
export const enterAgain = (till: Till, payments: ReadonlyArray<Payment>): void => {
  if (payments.length === 0) return
  startPaying(till)
  for (const payment of payments) addPayment(till, payment)
}
