/*
 * Gives tickets up, either the one being worked on or one from the list. Both ways check the right
 * and ask first when there are articles, then leave the decision to the register. They differ in
 * their order: the current ticket leaves the screen at once and is taken back if refused, while a
 * listed one is reported as deleted after the answer.
 */
import type { RegisterTicket } from "../records/register-state.ts"
import type { Ticket } from "../records/ticket.ts"
import type { RegisterAnswer } from "../register/register-client.ts"
import { eur } from "../rules/money.ts"
import type { TillState } from "../state.ts"
import { followRegister, letGo, voidTicket } from "../ticket/current-ticket.ts"
import { parkedTickets } from "../ticket/parked-tickets.ts"
import { saveTicket } from "../ticket/save-ticket.ts"
import type { Till } from "../till.ts"

type Refusals = { readonly denied: string; readonly failed: string }

const LOCKED =
  "Ce ticket a un paiement en préparation : ouvrez-le et touchez « Modifier le panier » avant de le supprimer."

/** Tells why the register kept the ticket; `false` when it didn't. A ticket that is refused stays where it is. */
const tellRefusal = (till: Till, { status, j }: RegisterAnswer, { denied, failed }: Refusals): boolean => {
  if (status < 400) return false
  if (status === 403) till.toast(denied, "error")
  else till.toast(j.error === "native_payment_locked" ? LOCKED : failed, "error")
  till.render()
  return true
}

const takeBack = (till: Till, ticket: Ticket, rest: Pick<TillState, "client" | "pay">): void => {
  const { state } = till
  state.closedTickets.delete(ticket.id)
  // Saved again without waiting for it; an empty ticket has nothing to save.
  if (ticket.lines.length > 0) void saveTicket(till, ticket)
  // The cashier may have begun another sale during the wait. That one stays on screen, and the
  // refused ticket isn't put in its place.
  if (state.ticket === null) Object.assign(state, { ticket, ...rest, view: "order" })
  // What another till served its guests is why it stays.
  followRegister(till)
}

/** Cancels the ticket being worked on, or frees its table. */
export const voidCurrentTicket = async (till: Till): Promise<void> => {
  const { ticket } = till.state
  if (ticket === null) return
  const denied = "Annulation : rôle insuffisant"
  // An empty ticket needs neither the right nor a question, though the register may still refuse.
  if (ticket.lines.length > 0) {
    if (!till.can("void")) return till.toast(denied, "error")
    const question = ticket.type === "table" ? "Libérer la table sans encaisser ?" : "Annuler la commande ?"
    if (!till.confirm(question)) return
  }
  // Read before `letGo`, so that a refusal can restore the customer and the payments with the
  // ticket.
  const { client, pay } = till.state
  // The next sale needn't wait for the register.
  letGo(till, ticket)
  till.state.view = "floor"
  till.open(null)
  const answer = await voidTicket(till, ticket)
  if (tellRefusal(till, answer, { denied, failed: "Annulation impossible. Réessayez." }))
    takeBack(till, ticket, { client, pay })
  till.render()
}

const questionFor = ({ no, label, total }: RegisterTicket, whose: string): string =>
  `Supprimer le ticket ${no ? `n°${no} ` : ""}« ${label || "Vente"} »${whose} de ${eur(total)} sans l’encaisser ?`

/** Deletes an open ticket from the list, without settling it. */
export const deleteWaitingTicket = async (till: Till, ticketId: string): Promise<void> => {
  const ticket = till.state.register.tickets[ticketId]
  if (ticket === undefined) return
  const denied = "Suppression : rôle insuffisant"
  // Read before the ticket is voided, as the question and the final notice both name the customer.
  const parked = till.settings.retail ? parkedTickets(till)[ticketId] : undefined
  const whose = parked?.c ? ` (${parked.c.name})` : ""
  const note = parked?.p ? " L’acompte ou l’avoir prévu reste sur le compte du client." : ""
  if (ticket.lines.length > 0) {
    if (!till.can("void")) return till.toast(denied, "error")
    if (!till.confirm(questionFor(ticket, whose) + note)) return
  }
  // Noted before the wait, since the current ticket may be another one by the time the answer
  // comes.
  const isCurrent = till.state.ticket?.id === ticketId
  const answer = await voidTicket(till, ticket)
  if (tellRefusal(till, answer, { denied, failed: "Suppression impossible. Réessayez." })) return
  if (isCurrent) till.state.sheet = null
  till.toast(`Ticket supprimé${whose}.`, "success")
  till.render()
}
