import type { Ticket } from "../records/ticket.ts"
import type { Till } from "../till.ts"

/** Also of a ticket that is done with here, as long as another till may save over it. */
export const keptCopy = (till: Till, ticketId: string): Ticket | undefined =>
  ownCopy(till, ticketId) ?? till.state.unconfirmed.get(ticketId)?.ticket

/** The ticket as it is here, if it is worked on or has yet to be saved. */
export const ownCopy = ({ state, register }: Till, ticketId: string): Ticket | undefined =>
  state.ticket?.id === ticketId
    ? state.ticket
    : (state.saves.ticketOf(ticketId) ?? state.ownTickets.get(ticketId) ?? register.waitingTicket(ticketId))
