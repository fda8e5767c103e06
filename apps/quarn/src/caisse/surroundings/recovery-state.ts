/*
 * Gathers from the register, the state and the offline store what the page needs to know before it
 * interrupts the till.
 */
import type { Till } from "../till.ts"

const STATE_MAX_AGE_MS = 30_000

const openTicketCount = ({ state }: Till): number => {
  const { ticket, register } = state
  // A ticket with lines that the register lacks is added to the count; one it has is counted there
  // already.
  const unsaved = ticket !== null && ticket.lines.length > 0 && register.tickets[ticket.id] === undefined
  return Object.keys(register.tickets).length + (unsaved ? 1 : 0)
}

/** Tells the page around the till whether it may reload, change places or update now. */
export const recoveryState = (till: Till) => {
  const { state, register, environment, settings } = till
  const status = environment.window.CaisseOffline?.status?.()
  // A time of 0 is never fresh, and neither is an age of exactly 30,000 ms.
  const isFresh = register.lastFullStateAt() > 0 && Date.now() - register.lastFullStateAt() < STATE_MAX_AGE_MS
  // Without a store status its pending count is taken as 0, but storageError is true if offline
  // work is asked for.
  return {
    pending: register.waiting().length + (Number(status?.pending) || 0),
    openTickets: openTicketCount(till),
    uncertain:
      !register.online() || !isFresh || state.unconfirmedTickets.size > 0 || Boolean(status?.fork || status?.recovered),
    storageError: Boolean(settings.boot.ext?.offline) && !status?.storeOk,
    busy: state.busy.settle || state.busy.service || state.busy.hold || register.flushing(),
    shiftOpen: Boolean(state.register.shift?.open),
  }
}
