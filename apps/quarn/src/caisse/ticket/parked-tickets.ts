import type { Client } from "../records/client.ts"
import type { Payment } from "../records/sale.ts"
import type { Till } from "../till.ts"
import { keptEntries } from "./kept-entries.ts"

/** What belongs to an open ticket and not to the register: its customer and what they pay from their account. */
interface ParkedEntry {
  readonly at: string
  readonly c: Client | null
  readonly p?: ReadonlyArray<Payment>
}

const parked = keptEntries<ParkedEntry>("park")

export const parkedTickets = parked.all

/** Removes the entry of a ticket and answers it. */
export const takeParked = parked.take

export const parkEntry = (
  till: Till,
  ticketId: string,
  client: Client | null,
  payments: ReadonlyArray<Payment> = [],
): void =>
  parked.keep(till, ticketId, { c: client?.id ? client : null, ...(payments.length > 0 ? { p: payments } : {}) })

/** Has the current ticket wait with its customer as they are now, if it did before. */
export const holdAgain = (till: Till): void => {
  const { ticket, client, pay, heldTicket } = till.state
  if (ticket === null || ticket.id !== heldTicket) return
  const agreed = pay?.payments.filter(({ method }) => method === "deferred")
  parkEntry(till, ticket.id, client, agreed)
}
