import { closeLate, saleOf, takeLateSale } from "../payment/complete-sale.ts"
import type { SentTicket } from "../ticket/save-ticket.ts"
import type { Till } from "../till.ts"
import { type OfflineQueueEntry, subjectOf } from "./offline-queue.ts"
import type { Payload, RegisterAnswer, RegisterOperation, RegisterReply } from "./register-client.ts"

interface Options {
  readonly till: () => Till
  readonly request: (operation: RegisterOperation, payload: Payload) => Promise<RegisterAnswer>
}

/** Where closing deletes the sales that wait, one that is gone since was not paid, unless it was here. */
const isClearedAway = ({ settings, state }: Till, { id, type }: SentTicket): boolean =>
  settings.retail &&
  type !== "table" &&
  Boolean(settings.boot.ext?.tillopt?.clearWaiting) &&
  !state.unconfirmedTickets.has(id)

/**
 * Saving a ticket that is sold would open it again with all that was paid. It may be sold when its settlement got no answer
 * here, or by another till. What was added since then gets a ticket of its own.
 */
export const makeSoldTickets = ({ till, request }: Options) => {
  /** Whether the ticket of a save was closed meanwhile, which is then dealt with. */
  const isClosed = (
    shop: RegisterReply,
    ticketId: string,
    had: ReadonlyArray<SentTicket>,
    service: string | undefined,
  ): boolean => {
    if (shop.tickets?.[ticketId] !== undefined) return false
    const sale = saleOf(shop.sales, ticketId)
    const [before] = had
    if (sale !== undefined) takeLateSale(till(), { ...shop, sale }, had)
    // The end of a service takes its sales off the list.
    else if (before?.lines.length && service !== shop.shift?.openedAt && !isClearedAway(till(), before))
      closeLate(till(), shop, { ticketId, items: before.lines }, had)
    else return false
    return true
  }

  /** Whether a save that was just taken opened a sold ticket again, which is then closed. */
  const wasOpenedAgain = async (
    { op, payload }: OfflineQueueEntry,
    { sales }: RegisterReply,
    had: ReadonlyArray<SentTicket>,
  ): Promise<boolean> => {
    const ticketId = subjectOf(payload) ?? ""
    const sale = op === "saveTicket" ? saleOf(sales, ticketId) : undefined
    if (sale === undefined) return false
    // Not everybody may drop a ticket with lines.
    await request("saveTicket", { ticket: { ...(payload.ticket as object), lines: [] } })
    const { j } = await request("voidTicket", { ticketId })
    // What was taken just now came too late for the sale.
    takeLateSale(till(), { ...j, sale }, had.slice(0, -1))
    return true
  }

  return { isClosed, wasOpenedAgain }
}
