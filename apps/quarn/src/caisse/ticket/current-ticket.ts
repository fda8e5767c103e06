import { tilesAtOnce } from "../catalogue/tiles-at-once.ts"
import { newPayState } from "../payment/amounts.ts"
import type { RegisterTicket } from "../records/register-state.ts"
import type { Ticket } from "../records/ticket.ts"
import type { RegisterAnswer } from "../register/register-client.ts"
import { listed, withoutTicket, withTicket } from "../rules/open-tickets.ts"
import type { Till } from "../till.ts"
import { forgetSaved } from "./confirm-save.ts"
import { ownCopy } from "./own-copy.ts"
import { takeParked } from "./parked-tickets.ts"
import { forgetPendingSave, persistTicket, sendPendingSave } from "./save-ticket.ts"

/** The ticket of the register as one to work on; changes reach the register through saves alone. */
export const copyTicket = (ticket: RegisterTicket): Ticket => ({
  id: ticket.id,
  no: ticket.no ?? null,
  type: ticket.type,
  tableId: ticket.tableId ?? null,
  label: ticket.label,
  covers: ticket.covers,
  server: ticket.server,
  openedAt: ticket.openedAt,
  discount: ticket.discount ?? null,
  lines: structuredClone(ticket.lines ?? []),
})

/** Who works at the till. */
export const whoServes = ({ state, settings }: Till): string => state.staff?.name || settings.operator

// Until the register answers, an open ticket that was left must still stand among the open ones.
const keepAmongOpen = ({ state }: Till, ticket: Ticket): void => {
  if (ticket.lines.length > 0) Object.assign(state.register, withTicket(state.register, listed(ticket)))
}

/**
 * Puts another ticket, or none, in the current one's place. What was last changed in that one is sent first, and what was
 * kept here for the other comes back with it.
 */
export const setTicket = (till: Till, ticket: Ticket | null): void => {
  const { state } = till
  if (state.ticket !== null && state.ticket !== ticket) {
    void sendPendingSave(till)
    keepAmongOpen(till, state.ticket)
  }
  const parked = ticket === null ? undefined : takeParked(till, ticket.id)
  state.ticket = ticket
  state.client = parked?.c ?? null
  state.pay = ticket && parked?.p ? { ...newPayState(ticket.covers), ...parked.pay, payments: [...parked.p] } : null
}

/** Forgets the current ticket, which is settled, voided or gone. */
export const dropTicket = (till: Till): void => {
  const { state } = till
  forgetPendingSave(till)
  state.ticket = null
  state.client = null
  state.pay = null
}

/** A ticket that is settled or voided is open nowhere any more, whatever was still to be saved of it. */
export const closeTicket = (till: Till, ticketId: string): void => {
  const { state, register } = till
  register.close(ticketId)
  state.known.delete(ticketId)
  state.closedTickets.add(ticketId)
  state.ownTickets.delete(ticketId)
  forgetSaved(till, ticketId)
  takeParked(till, ticketId)
  Object.assign(state.register, withoutTicket(state.register, ticketId))
  if (state.ticket?.id === ticketId) dropTicket(till)
}

/** Has the register drop a ticket, once whatever is on its way of it has arrived: a late save would open it again. */
export const voidTicket = async (till: Till, ticketId: string): Promise<RegisterAnswer> => {
  await sendPendingSave(till)
  await till.state.saves.quiet(ticketId)
  return till.register.send("voidTicket", { ticketId })
}

const showOrder = (till: Till): void => {
  const { state, settings } = till
  state.view = "order"
  const category = settings.categories[0]?.id ?? ""
  Object.assign(state.catalogue, { category, search: "", open: false, shown: tilesAtOnce(till.environment.window) })
  till.render()
}

const blankTicket = (till: Till): Omit<Ticket, "type" | "tableId" | "label" | "covers"> => ({
  id: till.newId("tk"),
  no: null,
  server: whoServes(till),
  openedAt: new Date().toISOString(),
  discount: null,
  lines: [],
})

/** It is saved with its first line. */
export const openCounterTicket = (till: Till): void => {
  const label = till.settings.words.counter
  setTicket(till, { ...blankTicket(till), type: "counter", tableId: null, label, covers: 1 })
  showOrder(till)
}

/** Takes up an open ticket; the one that is being worked on already is newer than the register's. */
export const takeUpTicket = (till: Till, ticket: RegisterTicket): void => {
  const { state } = till
  if (state.ticket?.id !== ticket.id) {
    const own = ownCopy(till, ticket.id)
    // What waits to be sent was made from an older one.
    if (own === undefined && !till.register.holdsSave(ticket.id))
      state.known.set(ticket.id, [...(state.known.get(ticket.id) ?? []), ticket])
    setTicket(till, state.saves.ticketOf(ticket.id) ?? copyTicket(own ?? ticket))
    void till.register.poll()
  }
  showOrder(till)
}

/** The ticket of a table, or a new one for it. */
export const openTableTicket = (till: Till, tableId: string, covers?: number): void => {
  const { state, settings } = till
  const known = state.register.tickets[state.register.tables[tableId]?.ticketId ?? ""]
  if (known !== undefined) {
    takeUpTicket(till, known)
    return
  }
  const label = `Table ${settings.tableOf.get(tableId)?.label ?? tableId}`
  const seated = covers ?? settings.establishment.defaultCovers ?? 1
  setTicket(till, { ...blankTicket(till), type: "table", tableId, label, covers: seated })
  void persistTicket(till, true)
  showOrder(till)
}
