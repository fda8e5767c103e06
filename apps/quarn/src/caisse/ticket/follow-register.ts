import type { Ticket } from "../records/ticket.ts"
import type { RegisterReply } from "../register/register-client.ts"
import { listed } from "../rules/open-tickets.ts"
import { linesBeyond, nearest, takeChanges, type Versions } from "../rules/take-changes.ts"
import type { Till } from "../till.ts"
import { forgetSaved } from "./confirm-save.ts"
import { closeTicket } from "./current-ticket.ts"
import { keepRest } from "./keep-rest.ts"
import { keptCopy, ownCopy } from "./own-copy.ts"
import { moneyNote } from "./parked-tickets.ts"

/** What a reply says of tickets. */
export interface Told {
  /** The ticket whose change it answers: the register has that one as it is here. */
  readonly about: string | undefined
  /** Whether it was asked for before the ticket's last change arrived. */
  readonly isLate: (ticketId: string) => boolean
}

const takeClosing = (till: Till, own: Ticket, versions: Versions, { sales }: RegisterReply): void => {
  const { state } = till
  const sale = sales?.find(({ ticketId }) => ticketId === own.id)
  const before = sale?.items ? nearest(versions, { lines: sale.items }) : versions[0]
  const rest = linesBeyond(own, before.lines)
  if (ownCopy(till, own.id) === undefined && rest.length === 0) {
    forgetSaved(till, own.id)
    return
  }
  const notice = `« ${own.label} » a été ${sale ? "encaissé" : "annulé"} sur une autre caisse.${moneyNote(till, [own.id])}`
  if (state.ticket?.id === own.id) Object.assign(state, { sheet: null, view: "floor" })
  closeTicket(till, own.id)
  till.toast(notice, "error")
  keepRest(till, own, rest)
}

/**
 * Other tills work on the same tickets: what they did to those of this one is taken over, and what was done here stays.
 * Answers whether there was anything.
 */
export const followRegister = (till: Till, reply: RegisterReply, { about, isLate }: Told): boolean => {
  const { known, ownTickets, unconfirmed, unconfirmedTickets } = till.state
  const { tickets } = reply
  if (!tickets) return false
  const answered = tickets[about ?? ""]
  if (answered !== undefined) {
    known.set(answered.id, [...(known.get(answered.id) ?? []), answered])
    const saved = unconfirmed.get(answered.id)
    if (saved !== undefined) saved.ticket = structuredClone(answered)
  }
  let changed = false
  for (const [ticketId, versions] of known) {
    const [own, now] = [keptCopy(till, ticketId), tickets[ticketId]]
    if (own === undefined) known.delete(ticketId)
    if (own === undefined || ticketId === about || isLate(ticketId)) continue
    // It was sold here, perhaps: validating it again tells.
    if (now === undefined && unconfirmedTickets.has(ticketId)) continue
    changed = true
    if (now === undefined) takeClosing(till, own, versions, reply)
    else {
      const before = nearest(versions, now)
      takeChanges(own, before, now)
      // Otherwise what was last saved here is gone, and has to be saved again.
      known.set(ticketId, before === versions.at(-1) ? [now] : [now, listed(own)])
      if (ownTickets.has(ticketId)) ownTickets.set(ticketId, listed(own))
    }
  }
  return changed
}
