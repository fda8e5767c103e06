import type { Till } from "../till.ts"
import { letGo, setTicket, voidTicket } from "./current-ticket.ts"
import { saveChanges } from "./save-ticket.ts"

const showFloor = (till: Till): void => {
  till.state.view = "floor"
  till.render()
  // What other tills did meanwhile.
  void till.register.poll()
}

/** Goes back to the floor: a ticket without lines goes with it, any other stays open. */
export const leaveTicket = async (till: Till): Promise<void> => {
  const { ticket } = till.state
  if (ticket?.lines.length !== 0) {
    void saveChanges(till)
    setTicket(till, null)
    return showFloor(till)
  }
  letGo(till, ticket)
  showFloor(till)
  await voidTicket(till, ticket)
  till.render()
}

/** A customer who comes back later must not have paid yet, except from their account. */
export const refusesPaid = (till: Till): boolean => {
  if (!till.state.pay?.payments.some(({ method }) => method !== "deferred")) return false
  till.toast(
    "Un paiement est déjà saisi. Retirez-le ou terminez l'encaissement avant de mettre le ticket en attente.",
    "error",
  )
  return true
}

/** The customer comes back later: the ticket waits with them and the payments agreed on. */
export const parkTicket = (till: Till): void => {
  const { state, settings } = till
  const { ticket, client } = state
  if (ticket === null || ticket.lines.length === 0 || refusesPaid(till)) return
  state.heldTicket = ticket.id
  void saveChanges(till)
  setTicket(till, null)
  state.sheet = null
  showFloor(till)
  const whose = client?.name ? ` (${client.name})` : ""
  till.toast(`Ticket mis en attente${whose}. Retrouvez-le dans « ${settings.words.pending} ».`, "success")
}
