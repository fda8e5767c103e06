/*
 * Finds out what became of a settlement that got no answer in time. The register is asked for its
 * present state while the late answer may still arrive, and whichever shows the sale first
 * completes it. If neither does, the cashier is told to validate again, and the ticket stays open
 * for that. The busy flag and heldReply in the till's state keep the two ways from completing one
 * sale twice.
 */
import type { RegisterAnswer, RegisterReply } from "../register/register-client.ts"
import { inTime } from "../rules/in-time.ts"
import type { Till } from "../till.ts"
import { completeSale, saleOf } from "./complete-sale.ts"

const CHECK_TIMEOUT_MS = 5000

/** The receipt of a sale that was confirmed without its papers. */
const addPapers = (till: Till, { nativePrint, loyalty, redeemed }: RegisterReply): void => {
  const { lastSale, sheet } = till.state
  // Papers are only added once: a receipt that already has its document or was printed stays as it
  // is.
  if (lastSale === null || lastSale.document !== null || lastSale.printed) return
  lastSale.document = nativePrint ?? null
  lastSale.loyalty ??= loyalty ?? null
  lastSale.redeemed ??= redeemed ?? null
  if (sheet?.kind === "receipt") till.render()
}

/** An answer that came after the till had stopped waiting for it. */
const onLateSettle = (till: Till, ticketId: string, { status, j }: RegisterAnswer): void => {
  const { state } = till
  // Only a success that names a sale of this very ticket counts; anything else proves nothing.
  if (status !== 200 || j.sale?.ticketId !== ticketId) return
  till.register.markContact()
  // The order matters. A sale already shown only lacks its papers, a ticket that was left must not
  // be completed over the present one, and an answer during the check is put aside until the check
  // is over.
  if (state.lastSale?.sale.ticketId === ticketId) addPapers(till, j)
  else if (state.ticket?.id !== ticketId) return
  else if (state.busy.settle) state.heldReply = { ticketId, reply: j }
  else completeSale(till, j)
}

const settleUnconfirmed = (till: Till): void => {
  const { state } = till
  till.register.setOnline(false)
  const attempt = { attempted: true, status: 0 }
  // An add-on that takes the sale over offline also takes over telling the user.
  if (till.addOns.takes("offlineSettle", state.ticket, state.pay, state.client, attempt)) return
  till.toast(
    "Le serveur ne répond pas. La vente n'est pas confirmée. Au retour de la connexion, validez à nouveau : elle ne sera pas comptée deux fois.",
    "error",
  )
  till.render()
}

const takeState = (till: Till, ticketId: string, shop: RegisterReply): void => {
  const sale = saleOf(shop.sales, ticketId)
  till.register.markContact()
  if (sale !== undefined) {
    completeSale(till, { ...shop, sale })
    return
  }
  till.toast(
    "Le serveur a mis trop de temps à répondre. Validez à nouveau : la vente ne sera pas comptée deux fois.",
    "error",
  )
  till.render()
}

/** The register took too long, or its answer got lost on the way: whether there is a sale now is asked, never guessed. */
export const recoverSettleTimeout = async (
  till: Till,
  ticketId: string,
  pending?: Promise<RegisterAnswer>,
): Promise<void> => {
  const { state } = till
  const answered = pending?.then(
    (answer) => onLateSettle(till, ticketId, answer),
    // Nothing more will come of it.
    () => {},
  )
  // Kept even without a pending request, as a promise that is already fulfilled, so the ticket is
  // marked as unconfirmed either way.
  state.unconfirmedTickets.set(ticketId, Promise.resolve(answered))
  // Blocks a second settlement during the check and makes a late answer wait in heldReply.
  state.busy.settle = true
  const shop = await inTime(till.environment, till.register.fetchState(), CHECK_TIMEOUT_MS).catch(() => null)
  state.busy.settle = false
  const held = state.heldReply
  state.heldReply = null
  // The register's own answer goes before the state it was asked for, since it may carry the
  // papers as well.
  if (held?.ticketId === ticketId) completeSale(till, held.reply)
  else if (state.ticket?.id !== ticketId) return
  else if (shop === null) settleUnconfirmed(till)
  else takeState(till, ticketId, shop)
}
