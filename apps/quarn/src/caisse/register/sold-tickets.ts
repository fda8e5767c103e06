import { closeLate, saleOf, takeLateSale } from "../payment/complete-sale.ts"
import type { RegisterTicket } from "../records/register-state.ts"
import type { Till } from "../till.ts"
import { type OfflineQueueEntry, subjectOf } from "./offline-queue.ts"
import {
  type Payload,
  type RegisterAnswer,
  type RegisterClient,
  RegisterFailure,
  type RegisterOperation,
  type RegisterReply,
} from "./register-client.ts"

/** A screen may have stood open since long before the end of a service. */
const OLD_MS = 60_000

interface Options {
  readonly till: () => Till
  readonly fetchState: RegisterClient["fetchState"]
  readonly lastFullStateAt: RegisterClient["lastFullStateAt"]
  readonly request: (operation: RegisterOperation, payload: Payload) => Promise<RegisterAnswer>
}

/**
 * Saving a ticket that is sold would open it again with all that was paid. It may be sold when its settlement got no answer
 * here, or by another till. What was added since then gets a ticket of its own.
 */
export const makeSoldTickets = ({ till, fetchState, lastFullStateAt, request }: Options) => {
  /** Each ticket as the register told of it last, and the service it was told in. */
  const known = new Map<string, { readonly ticket: RegisterTicket; readonly service: string | undefined }>()

  const learn = ({ tickets = {} }: RegisterReply, outdated: ReadonlyArray<string>): void => {
    const service = till().state.register.shift?.openedAt
    for (const ticket of Object.values(tickets))
      if (!outdated.includes(ticket.id)) known.set(ticket.id, { ticket, service })
  }

  /** Whether the ticket of a save was closed meanwhile, which is then dealt with. */
  const isClosed = async ({ op, payload }: OfflineQueueEntry, waited: boolean): Promise<boolean> => {
    const ticketId = subjectOf(payload) ?? ""
    const { unconfirmedTickets } = till().state
    const isOld = known.has(ticketId) && Date.now() - lastFullStateAt() >= OLD_MS
    if (op !== "saveTicket" || !(waited || isOld || unconfirmedTickets.has(ticketId))) return false
    await unconfirmedTickets.get(ticketId)
    const shop = await fetchState()
    if (shop === null) throw new RegisterFailure("network")
    if (shop.tickets?.[ticketId] !== undefined) return false
    const sale = saleOf(shop.sales, ticketId)
    const before = known.get(ticketId)
    if (sale !== undefined) takeLateSale(till(), { ...shop, sale })
    // The end of a service takes its sales off the list.
    else if (before !== undefined && before.service !== shop.shift?.openedAt)
      closeLate(till(), shop, { ticketId, items: before.ticket.lines })
    else return false
    return true
  }

  /** Whether a save that was just taken opened a sold ticket again, which is then closed. */
  const wasOpenedAgain = async ({ op, payload }: OfflineQueueEntry, { sales }: RegisterReply): Promise<boolean> => {
    const ticketId = subjectOf(payload) ?? ""
    const sale = op === "saveTicket" ? saleOf(sales, ticketId) : undefined
    if (sale === undefined) return false
    // Not everybody may drop a ticket with lines.
    await request("saveTicket", { ticket: { ...(payload.ticket as object), lines: [] } })
    const { j } = await request("voidTicket", { ticketId })
    takeLateSale(till(), { ...j, sale })
    return true
  }

  return { learn, isClosed, wasOpenedAgain }
}
