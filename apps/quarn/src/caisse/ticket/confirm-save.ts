import type { Ticket } from "../records/ticket.ts"
import { nearest } from "../rules/take-changes.ts"
import type { Till } from "../till.ts"
import { keptCopy } from "./own-copy.ts"

/** By then what another till was just saving has arrived too. */
const CROSSES_WITHIN_MS = 2500

const isSavedAnyway = ({ state, register }: Till, ticketId: string): boolean =>
  state.pendingSave?.ticket.id === ticketId ||
  state.saves.ticketOf(ticketId) !== undefined ||
  register.holdsSave(ticketId)

export const forgetSaved = ({ state, environment }: Till, ticketId: string): void => {
  environment.clearTimeout(state.unconfirmed.get(ticketId)?.timer)
  state.unconfirmed.delete(ticketId)
}

/**
 * A save replaces all that the register has of a ticket, also what another till saved a moment ago. So each till keeps what it
 * saved until it is certain that this lasts, and saves it again otherwise.
 */
export const confirmLater = (till: Till, ticketId: string, save: (ticket: Ticket) => unknown): void => {
  const { state, register, environment } = till
  const saved = state.register.tickets[ticketId]
  if (saved === undefined) return
  const confirm = async () => {
    const reply = await register.catchUp().catch(() => null)
    const [own, versions, told] = [keptCopy(till, ticketId), state.known.get(ticketId), reply?.tickets?.[ticketId]]
    if (own === undefined || versions === undefined || isSavedAnyway(till, ticketId)) return
    if (told === undefined) return confirmLater(till, ticketId, save)
    forgetSaved(till, ticketId)
    if (nearest(versions, told) !== versions.at(-1)) save(own)
  }
  forgetSaved(till, ticketId)
  const timer = environment.setTimeout(() => void confirm(), CROSSES_WITHIN_MS)
  state.unconfirmed.set(ticketId, { ticket: structuredClone(saved), timer })
}
