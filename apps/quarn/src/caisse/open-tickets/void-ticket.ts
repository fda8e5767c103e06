import type { RegisterTicket } from "../records/register-state.ts"
import type { RegisterAnswer } from "../register/register-client.ts"
import { eur } from "../rules/money.ts"
import { closeTicket, voidTicket } from "../ticket/current-ticket.ts"
import { parkedTickets, takeParked } from "../ticket/parked-tickets.ts"
import type { Till } from "../till.ts"

type Refusals = { readonly denied: string; readonly failed: string }

const LOCKED =
  "Ce ticket a un paiement en préparation : ouvrez-le et touchez « Modifier le panier » avant de le supprimer."

/** Tells why the register kept the ticket; `false` when it didn't. A ticket that is refused stays where it is. */
const tellRefusal = (till: Till, { status, j }: RegisterAnswer, { denied, failed }: Refusals): boolean => {
  if (status < 400) return false
  if (status === 403) till.toast(denied, "error")
  else {
    till.register.absorb(j)
    till.toast(j.error === "native_payment_locked" ? LOCKED : failed, "error")
  }
  till.render()
  return true
}

/** The ticket is gone everywhere, also when the register will only hear of it later. */
const forget = (till: Till, ticketId: string, { j }: RegisterAnswer): void => {
  const { state, register, settings } = till
  register.absorb(j)
  const wasCurrent = state.ticket?.id === ticketId
  closeTicket(till, ticketId)
  if (settings.retail) takeParked(till, ticketId)
  if (!wasCurrent) return
  state.sheet = null
  state.view = "floor"
}

/** Cancels the ticket being worked on, or frees its table. */
export const voidCurrentTicket = async (till: Till): Promise<void> => {
  const { ticket } = till.state
  if (ticket === null) return
  const denied = "Annulation : rôle insuffisant"
  if (ticket.lines.length > 0) {
    if (!till.can("void")) return till.toast(denied, "error")
    const question = ticket.type === "table" ? "Libérer la table sans encaisser ?" : "Annuler la commande ?"
    if (!till.confirm(question)) return
  }
  const answer = await voidTicket(till, ticket.id)
  if (tellRefusal(till, answer, { denied, failed: "Annulation impossible. Réessayez." })) return
  forget(till, ticket.id, answer)
  till.render()
}

const parkedNotes = (till: Till, ticketId: string) => {
  const parked = till.settings.retail ? parkedTickets(till)[ticketId] : undefined
  return {
    whose: parked?.c ? ` (${parked.c.name})` : "",
    money: parked?.p?.length ? " L’acompte ou l’avoir prévu reste sur le compte du client." : "",
  }
}

const questionFor = ({ no, label, total }: RegisterTicket, whose: string): string =>
  `Supprimer le ticket ${no ? `n°${no} ` : ""}« ${label || "Vente"} »${whose} de ${eur(total)} sans l’encaisser ?`

/** Deletes an open ticket from the list, without settling it. */
export const deleteWaitingTicket = async (till: Till, ticketId: string): Promise<void> => {
  const ticket = till.state.register.tickets[ticketId]
  if (ticket === undefined) return
  const denied = "Suppression : rôle insuffisant"
  const { whose, money } = parkedNotes(till, ticketId)
  if (ticket.lines.length > 0) {
    if (!till.can("void")) return till.toast(denied, "error")
    if (!till.confirm(questionFor(ticket, whose) + money)) return
  }
  const answer = await voidTicket(till, ticketId)
  if (tellRefusal(till, answer, { denied, failed: "Suppression impossible. Réessayez." })) return
  forget(till, ticketId, answer)
  till.toast(`Ticket supprimé${whose}.`, "success")
  till.render()
}
