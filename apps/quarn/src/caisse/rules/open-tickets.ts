import type { RegisterState, RegisterTicket } from "../records/register-state.ts"
import type { Ticket } from "../records/ticket.ts"
import { ticketTotal } from "./money.ts"

export type OpenTickets = Pick<RegisterState, "tickets" | "tables">

/** The ticket as a register would list it. */
export const listed = (ticket: Ticket): RegisterTicket => ({ ...structuredClone(ticket), total: ticketTotal(ticket) })

export const withTicket = ({ tickets, tables }: OpenTickets, ticket: RegisterTicket): OpenTickets => {
  const { id, tableId, covers } = ticket
  const table = { status: "occupied", ticketId: id, covers } as const
  return { tickets: { ...tickets, [id]: ticket }, tables: tableId ? { ...tables, [tableId]: table } : tables }
}

export const withoutTicket = ({ tickets, tables }: OpenTickets, ticketId: string): OpenTickets => {
  const { [ticketId]: _gone, ...others } = tickets
  const freed = Object.entries(tables).filter(([, table]) => table.ticketId !== ticketId)
  return { tickets: others, tables: Object.fromEntries(freed) }
}
