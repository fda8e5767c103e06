/*
 * Keeps the open tickets and the tables they occupy in step. Both updates return new objects and
 * leave the given ones unchanged, and adding a ticket starts by removing its earlier self.
 */
import type { RegisterState, RegisterTicket } from "../records/register-state.ts"
import type { Ticket } from "../records/ticket.ts"
import { ticketTotal } from "./money.ts"

export type OpenTickets = Pick<RegisterState, "tickets" | "tables">

/** The ticket as a register would list it. */
export const listed = (ticket: Ticket): RegisterTicket => ({ ...structuredClone(ticket), total: ticketTotal(ticket) })

export const withoutTicket = ({ tickets, tables }: OpenTickets, ticketId: string): OpenTickets => {
  const { [ticketId]: _gone, ...others } = tickets
  // Drops the whole entry of each table that the ticket held.
  const freed = Object.entries(tables).filter(([, table]) => table.ticketId !== ticketId)
  return { tickets: others, tables: Object.fromEntries(freed) }
}

/** A table that another ticket holds stays with that one. */
export const withTicket = (open: OpenTickets, ticket: RegisterTicket): OpenTickets => {
  const { id, tableId, covers } = ticket
  // Removing first frees the old table when a ticket moves, and stops the ticket from blocking its
  // own table below.
  const { tickets, tables } = withoutTicket(open, id)
  const table = { status: "occupied", ticketId: id, covers } as const
  // Without a table there is nothing to occupy, so null counts as taken.
  const isTaken = tableId === null || tables[tableId]?.ticketId
  return { tickets: { ...tickets, [id]: ticket }, tables: isTaken ? tables : { ...tables, [tableId]: table } }
}
