import type { Sale } from "../records/sale.ts"
import type { Line, Ticket } from "../records/ticket.ts"
import type { RegisterReply } from "../register/register-client.ts"
import { eur, r2 } from "../rules/money.ts"
import { linesBeyond } from "../rules/take-changes.ts"
import { closeTicket } from "../ticket/current-ticket.ts"
import { keepRest } from "../ticket/keep-rest.ts"
import { ownCopy } from "../ticket/own-copy.ts"
import { parkedTickets } from "../ticket/parked-tickets.ts"
import type { Till } from "../till.ts"
import { recordDeferredCheques } from "./record-deferred-cheques.ts"

export const saleOf = (sales: ReadonlyArray<Sale> | undefined, ticketId: string): Sale | undefined =>
  sales?.find((sale) => sale.ticketId === ticketId)

const pointsText = ({ redeemed, loyalty }: RegisterReply): string => {
  const spent = redeemed?.points ? ` · −${redeemed.points} pts` : ""
  return loyalty ? `${spent} · +${loyalty.earned ?? 0} pts` : spent
}

/** What was added after the register had sold the rest, which the till learned late. */
const addedSince = (ticket: Ticket, { items = [] }: Sale): ReadonlyArray<Line> => {
  // A register that doesn't say which lines it sold sold all of them.
  const isTold = items.length > 0 && items.every(({ lineId }) => lineId !== undefined)
  return isTold ? linesBeyond(ticket, items) : []
}

const tellPage = ({ environment }: Till, reply: RegisterReply): void => {
  try {
    environment.window.dispatchEvent?.(new CustomEvent("qev:sale", { detail: { sale: reply.sale, resp: reply } }))
  } catch {
    // The page around the till may do without.
  }
}

/** The ticket is sold: shows its receipt. */
export const completeSale = (till: Till, reply: RegisterReply): void => {
  const { state, register } = till
  const { sale, nativePrint = null, loyalty = null, redeemed = null } = reply
  if (sale === undefined) return
  state.unconfirmedTickets.delete(sale.ticketId)
  state.heldReply = null
  state.known.delete(sale.ticketId)
  const parked = parkedTickets(till)[sale.ticketId]
  if (state.ticket?.id === sale.ticketId) recordDeferredCheques(till, reply, state.pay?.payments, state.client)
  else recordDeferredCheques(till, reply, parked?.p, parked?.c)
  register.absorb(reply)
  state.lastSale = { sale, document: nativePrint, loyalty, redeemed, printed: false }
  const ticket = ownCopy(till, sale.ticketId)
  closeTicket(till, sale.ticketId)
  if (ticket !== undefined) keepRest(till, ticket, addedSince(ticket, sale))
  state.view = "floor"
  till.open({ kind: "receipt" })
  till.toast(`Encaissement validé · ${eur(r2(sale.total + (sale.tip ?? 0)))}${pointsText(reply)}`, "success")
  till.addOns.tell("afterSettle", reply)
  tellPage(till, reply)
}
