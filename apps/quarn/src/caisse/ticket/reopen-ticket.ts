import { startPaying } from "../payment/collecting.ts"
import type { Till } from "../till.ts"
import { takeUpTicket } from "./current-ticket.ts"

/** Takes up an open ticket, and goes on collecting where that had begun. Answers whether it is still open. */
export const reopenTicket = (till: Till, ticketId: string): boolean => {
  const ticket = till.state.register.tickets[ticketId]
  if (ticket === undefined) return false
  takeUpTicket(till, ticket)
  if (till.state.pay?.payments.length) startPaying(till)
  return true
}
