import { tilesAtOnce } from "../catalogue/tiles-at-once.ts"
import type { RegisterTicket } from "../records/register-state.ts"
import type { Ticket } from "../records/ticket.ts"
import type { RegisterAnswer } from "../register/register-client.ts"
import { withoutTicket } from "../rules/open-tickets.ts"
import type { Till } from "../till.ts"
import { holdAgain, takeParked } from "./parked-tickets.ts"
import {
  forgetPendingSave,
  isUnsaved,
  persistTicket,
  type SentTicket,
  sendPendingSave,
  sentTicket,
} from "./save-ticket.ts"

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

/** An open ticket to work on. The register has yet to hear of one that was changed here. */
export const workOn = ({ state }: Till, known: RegisterTicket): Ticket => {
  if (state.ownTickets.has(known.id)) state.agreed.delete(known.id)
  else state.agreed.set(known.id, copyTicket(known))
  return copyTicket(known)
}

/** Who works at the till. */
export const whoServes = ({ state, settings }: Till): string => state.staff?.name || settings.operator

/** Puts another ticket, or none, in the current one's place. What was last changed in that one is sent first. */
export const setTicket = (till: Till, ticket: Ticket | null): void => {
  const { state } = till
  holdAgain(till)
  // An empty ticket that was never saved has nothing to send.
  if (state.ticket?.lines.length === 0 && state.pendingSave?.isFirst) closeTicket(till, state.ticket.id)
  else void sendPendingSave(till)
  Object.assign(state, { ticket, client: null, pay: null })
}

/** Forgets the current ticket, which is settled, voided or gone. */
export const dropTicket = (till: Till): void => {
  forgetPendingSave(till)
  Object.assign(till.state, { ticket: null, client: null, pay: null })
}

/** A ticket that is settled or voided is open nowhere any more, whatever was still to be saved of it. */
export const closeTicket = (till: Till, ticketId: string): void => {
  const { state, register } = till
  register.close(ticketId)
  state.closedTickets.add(ticketId)
  takeParked(till, ticketId)
  Object.assign(state.register, withoutTicket(state.register, ticketId))
  if (state.ticket?.id === ticketId) dropTicket(till)
}

/** Whatever is on its way of the ticket arrives first: a late save would open it again. */
const askToDrop = async (till: Till, seen: SentTicket): Promise<RegisterAnswer> => {
  const { ownTickets, saves } = till.state
  ownTickets.add(seen.id)
  await sendPendingSave(till)
  await saves.quiet(seen.id)
  // The save that was taken last took the mark away.
  ownTickets.add(seen.id)
  const answer = await till.register.drop(seen)
  if (!answer.offline) ownTickets.delete(seen.id)
  till.register.absorb(answer.j)
  if (answer.status < 400) closeTicket(till, seen.id)
  return answer
}

/**
 * Has the register drop a ticket as it stands here. Its table is free once that has answered, or the drop waits in the queue.
 * It stays when another till has served its guests meanwhile.
 */
export const voidTicket = (till: Till, ticket: Ticket): Promise<RegisterAnswer> => {
  const { leavingTickets } = till.state
  const { id } = ticket
  const answer =
    leavingTickets.get(id) ?? askToDrop(till, sentTicket(till, ticket)).finally(() => leavingTickets.delete(id))
  leavingTickets.set(id, answer)
  return answer
}

/** Puts the current ticket out of hand, for the register to drop. */
export const letGo = (till: Till, { id, tableId, lines }: Ticket): void => {
  // Once the register knows what was taken off here, all that it still has is another till's.
  if (lines.length === 0) setTicket(till, null)
  else dropTicket(till)
  if (tableId === null) Object.assign(till.state.register, withoutTicket(till.state.register, id))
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

/** Another till settled or voided the ticket. One that may be sold from here is still to be validated again. */
export const isClosedElsewhere = (till: Till, { id }: Ticket): boolean => {
  const { register, unconfirmedTickets, agreed } = till.state
  return agreed.has(id) && register.tickets[id] === undefined && !unconfirmedTickets.has(id) && !isUnsaved(till, id)
}

export const tellClosedElsewhere = ({ toast }: Till): void =>
  toast("Ce ticket n’est plus ouvert : il a été encaissé ou annulé sur une autre caisse.", "error")

/** What the register has yet to tell otherwise stays as it is here, where more is known of each line. */
const takeOver = (till: Till, ticket: Ticket, known: RegisterTicket): void => {
  const now = workOn(till, known)
  const [there, here] = [now, ticket].map((one) => JSON.stringify(sentTicket(till, one)))
  Object.assign(ticket, there === here ? { no: now.no } : now)
}

/** What another till did with the ticket being worked on holds here too, unless it was changed here as well. */
export const followRegister = (till: Till): void => {
  const { ticket, pay, register, busy, view, sheet } = till.state
  if (ticket === null || busy.settle || isUnsaved(till, ticket.id)) return
  const known = register.tickets[ticket.id]
  if (known !== undefined) {
    // Whoever tapped their old table has others before them.
    if (known.tableId !== ticket.tableId) till.toast(`Ces clients ont changé de table : ${known.label}.`)
    takeOver(till, ticket, known)
  } else if (sheet === null && isClosedElsewhere(till, ticket)) {
    // What was taken for it already is still to be given back.
    if (!pay?.payments.length) dropTicket(till)
    if (view === "order" || view === "pay") tellClosedElsewhere(till)
  }
}

/** Has a ticket hold what other tills did with it until now. */
export const lookAgain = async (till: Till, ticket: Ticket): Promise<void> => {
  const shop = await till.register.fetchState().catch(() => null)
  const { register } = till.state
  register.sales = shop?.sales ?? register.sales
  if (!shop?.tickets || isUnsaved(till, ticket.id)) return
  const known = shop.tickets[ticket.id]
  if (known === undefined) Object.assign(register, withoutTicket(register, ticket.id))
  else takeOver(till, ticket, known)
}

/** Takes up an open ticket, as it is now: what is known of it may be some seconds old. */
export const takeUpTicket = (till: Till, ticket: RegisterTicket): void => {
  // One that was closed here may be open again: another till sent late what it had added.
  till.state.closedTickets.delete(ticket.id)
  if (till.state.ticket?.id === ticket.id) followRegister(till)
  else setTicket(till, workOn(till, ticket))
  showOrder(till)
  void till.register.poll()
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
