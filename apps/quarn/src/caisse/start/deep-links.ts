/*
 * Acts once on the query of the page's address, then removes it so that a reload doesn't repeat
 * the action. A `ticket` goes before `cloture`, which opens the service sheet only while a shift
 * is open.
 */
import { startPaying } from "../payment/collecting.ts"
import { enterAgain, reopenTicket } from "../ticket/reopen-ticket.ts"
import type { Till } from "../till.ts"

const OWN = new Set(["ticket", "shop", "savok"])

const dropQuery = ({ environment }: Till): void =>
  environment.history.replaceState?.(null, "", environment.location.pathname)

const openLinkedTicket = (till: Till, ticketId: string, query: URLSearchParams): void => {
  const payments = reopenTicket(till, ticketId)
  if (payments === null) {
    if (till.settings.retail) till.toast("Ce ticket n’est plus ouvert sur cette caisse", "error")
    return
  }
  // A parameter outside `OWN` is taken as meant for an add-on, which gets the whole query after
  // paying has started.
  if (till.addOns.any && [...query.keys()].some((name) => !OWN.has(name))) {
    startPaying(till)
    till.addOns.tell("deepLink", Object.fromEntries(query))
  } else enterAgain(till, payments)
  // Cut to 40 characters, as it comes from the address and goes into the message.
  const repair = query.get("savok")?.slice(0, 40)
  if (repair) till.toast(`SAV ${repair} enregistré. Voici le ticket en cours.`, "success")
}

/** Back-office pages lead back to a ticket, or to the closing of the service. */
export const followDeepLink = (till: Till): void => {
  const query = new URLSearchParams(till.environment.location.search)
  const ticketId = query.get("ticket")
  if (ticketId !== null) {
    openLinkedTicket(till, ticketId, query)
    dropQuery(till)
  } else if (query.get("cloture") === "1") {
    if (till.state.register.shift?.open) till.open({ kind: "service" })
    dropQuery(till)
  }
}
