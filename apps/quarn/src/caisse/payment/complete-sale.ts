import type { Sale } from "../records/sale.ts"
import type { RegisterReply } from "../register/register-client.ts"
import { eur, r2 } from "../rules/money.ts"
import { closeTicket } from "../ticket/current-ticket.ts"
import type { Till } from "../till.ts"
import { recordDeferredCheques } from "./record-deferred-cheques.ts"

export const saleOf = (sales: ReadonlyArray<Sale> | undefined, ticketId: string): Sale | undefined =>
  sales?.find((sale) => sale.ticketId === ticketId)

const pointsText = ({ redeemed, loyalty }: RegisterReply): string => {
  const spent = redeemed?.points ? ` · −${redeemed.points} pts` : ""
  return loyalty ? `${spent} · +${loyalty.earned ?? 0} pts` : spent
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
  state.unconfirmedTicket = null
  state.heldReply = null
  if (state.ticket?.id === sale.ticketId) recordDeferredCheques(till, reply, state.pay, state.client)
  register.absorb(reply)
  state.lastSale = { sale, document: nativePrint, loyalty, redeemed, printed: false }
  closeTicket(till, sale.ticketId)
  state.view = "floor"
  till.open({ kind: "receipt" })
  till.toast(`Encaissement validé · ${eur(r2(sale.total + (sale.tip ?? 0)))}${pointsText(reply)}`, "success")
  till.addOns.tell("afterSettle", reply)
  tellPage(till, reply)
}
