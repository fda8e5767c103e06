/*
 * Turns the open ticket into a hold on the server, then leaves the till for the page of that hold.
 * The ticket is saved first, because the request names it by id only. Until the server confirms
 * with a hold id, the ticket stays open.
 */
import { RegisterFailure, type RegisterReply } from "../register/register-client.ts"
import { dropTicket } from "../ticket/current-ticket.ts"
import { refusesPaid } from "../ticket/leaving.ts"
import { saveChanges } from "../ticket/save-ticket.ts"
import type { Till } from "../till.ts"

const KEPT = "Le ticket reste ouvert."

const refusal = (status: number, { message }: RegisterReply): string => {
  // A 404 means the server has no holds at all, so its own message is passed over.
  if (status === 404) return `La mise de côté n’est pas encore disponible sur cette caisse. ${KEPT}`
  return message || `Mise de côté impossible pour le moment. ${KEPT}`
}

const hold = async (till: Till): Promise<void> => {
  const { state, settings, register } = till
  const { ticket, client } = state
  if (ticket === null) return
  const saved = await saveChanges(till)
  // The save told why. The shelf would get the ticket without its last change.
  if (saved.status >= 400) return
  const request = { op: "createFromTicket", ticketId: ticket.id, clientId: client?.id }
  const { status, j } = await register.ask(`/api/holds${settings.shopQuery}`, request)
  const { holdId } = j as { readonly holdId?: string }
  if (status >= 400 || !j.ok || !holdId) return till.toast(refusal(status, j), "error")
  // Another ticket may have been taken up while the server answered; that one must not be dropped.
  if (state.ticket === ticket) {
    dropTicket(till)
    state.view = "floor"
    till.render()
  }
  till.go(`/app/pos/mises-de-cote?id=${encodeURIComponent(holdId)}`)
}

/** Keeps the ticket's articles for the customer, and goes to the page that knows of them. */
export const putAsideForClient = async (till: Till): Promise<void> => {
  const { state, register } = till
  if (!state.ticket?.lines.length || state.busy.hold || refusesPaid(till)) return
  if (!register.online()) return till.toast("Mise de côté indisponible hors ligne", "error")
  // Set before the first wait, so a second tap can't ask for a second hold.
  state.busy.hold = true
  try {
    // Awaited here so that a failure reaches the `catch`, and `busy.hold` stays set until the end.
    await hold(till)
  } catch (error) {
    if (error instanceof RegisterFailure && error.reason === "auth") return
    till.toast(`Mise de côté impossible (réseau). ${KEPT}`, "error")
  } finally {
    state.busy.hold = false
  }
}
