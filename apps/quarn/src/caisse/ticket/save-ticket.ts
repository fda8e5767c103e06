import type { Line, Ticket } from "../records/ticket.ts"
import type { RegisterAnswer } from "../register/register-client.ts"
import { listed, withTicket } from "../rules/open-tickets.ts"
import type { Till } from "../till.ts"
import { applyServerOffers } from "./server-offers.ts"

const SAVE_DEBOUNCE_MS = 320

export interface PendingSave {
  readonly ticket: Ticket
  /** The register can't know of the ticket yet. */
  readonly isFirst: boolean
  timer: unknown
  /** All who changed the ticket since the last save wait for the same answer. */
  readonly answer: Promise<RegisterAnswer>
  readonly resolve: (answer: RegisterAnswer) => void
}

const NOTHING_SENT: RegisterAnswer = { status: 0, j: {} }

/** What the register is told of a line, which it names itself. */
export type SentLine = Omit<Line, "name" | "course" | "mods"> & {
  readonly name?: string
  readonly mods: ReadonlyArray<string>
}
export type SentTicket = Omit<Ticket, "no" | "server" | "openedAt" | "lines"> & {
  readonly lines: ReadonlyArray<SentLine>
}

const sentLine = (till: Till, line: Line): SentLine => ({
  lineId: line.lineId,
  itemId: line.itemId,
  variantId: line.variantId,
  custom: line.custom,
  qty: line.qty,
  unit: line.unit,
  vat: line.vat,
  mods: line.mods.map(({ id }) => id),
  note: line.note,
  seat: line.seat,
  sent: line.sent,
  sentAt: line.sentAt,
  hold: line.hold,
  // The catalogue has neither, so only the till can say what they are.
  ...(line.custom || line.ext ? { name: line.name, ext: line.ext } : {}),
  ...till.addOns.fields("lineFields", line),
})

/** What the register is told of a ticket. */
export const sentTicket = (till: Till, { id, type, tableId, label, covers, discount, lines }: Ticket): SentTicket => ({
  id,
  type,
  tableId,
  label,
  covers,
  discount,
  lines: lines.map((line) => sentLine(till, line)),
})

const tellRefusal = (till: Till, { status, j }: RegisterAnswer): void => {
  if (status === 403) till.toast("Remise : rôle insuffisant", "error")
  else if (!till.addOns.takes("saveError", j.error ?? "", j, status))
    till.toast(j.error === "table_busy" ? "Table déjà occupée" : "Échec d'enregistrement", "error")
}

/** What the register made of the ticket: its number, its offers. */
const takeSaved = (till: Till, ticketId: string, { j }: RegisterAnswer): void => {
  till.register.absorb(j)
  const { ticket, register, view, pendingSave } = till.state
  const saved = j.tickets?.[ticketId] ?? register.tickets[ticketId]
  if (ticket?.id !== ticketId || saved === undefined) return
  ticket.no = saved.no ?? ticket.no
  // It was changed since: only the answer to its next save tells of it as it is now.
  if (pendingSave?.ticket === ticket) return
  if (till.settings.retail && applyServerOffers(ticket, saved) && view !== "floor") till.render()
  till.addOns.tell("afterSave", ticket, saved)
}

/** Until the register has taken it, the ticket stands among the open ones as it is here. */
const keepHere = ({ state }: Till, ticket: Ticket): void => {
  state.ownTickets.add(ticket.id)
  state.otherTabsTickets.delete(ticket.id)
  // A sale that is being dropped waits for nobody.
  const isDropped = ticket.tableId === null && state.leavingTickets.has(ticket.id)
  if (!isDropped) Object.assign(state.register, withTicket(state.register, listed(ticket)))
}

const send = async (till: Till, ticket: Ticket): Promise<RegisterAnswer> => {
  const { ownTickets, closedTickets, register } = till.state
  if (closedTickets.has(ticket.id)) return NOTHING_SENT
  const shown = register.tickets[ticket.id]
  try {
    const answer = await till.register.save(sentTicket(till, ticket))
    if (answer.status >= 400) tellRefusal(till, answer)
    else {
      // Unless it changed again meanwhile.
      if (!answer.offline && register.tickets[ticket.id] === shown) ownTickets.delete(ticket.id)
      takeSaved(till, ticket.id, answer)
    }
    return answer
  } catch {
    // The sign-in has ended, and the page is leaving.
    return { status: 0, j: { ok: false } }
  }
}

/** Has the change outlive the page, though its turn to be sent is yet to come. */
export const keepTicket = (till: Till, ticket: Ticket): void => {
  if (till.state.closedTickets.has(ticket.id)) return
  keepHere(till, ticket)
  till.register.keep("saveTicket", { ticket: sentTicket(till, ticket) })
}

export const saveTicket = (till: Till, ticket: Ticket): Promise<RegisterAnswer> => {
  keepTicket(till, ticket)
  return till.state.saves.save(ticket, (latest) => send(till, latest))
}

const begin = (till: Till, ticket: Ticket): PendingSave => {
  const { promise, resolve } = Promise.withResolvers<RegisterAnswer>()
  const isFirst = till.state.register.tickets[ticket.id] === undefined
  const pending: PendingSave = { ticket, isFirst, timer: undefined, answer: promise, resolve }
  till.state.pendingSave = pending
  return pending
}

/** A settled or voided ticket has nothing left to save. */
export const forgetPendingSave = ({ state, environment }: Till): void => {
  const pending = state.pendingSave
  if (pending === null) return
  environment.clearTimeout(pending.timer)
  state.pendingSave = null
  pending.resolve(NOTHING_SENT)
}

/** Add-ons may change the ticket without a word. */
const keepAsItStands = (till: Till, ticket: Ticket): void => {
  const kept = till.state.register.tickets[ticket.id]
  if (kept === undefined) return
  const [there, here] = [kept, ticket].map((one) => JSON.stringify(sentTicket(till, one)))
  if (there !== here) keepTicket(till, ticket)
}

/** Sends at once what a change left to send. */
export const sendPendingSave = (till: Till): Promise<RegisterAnswer> => {
  const { state, environment } = till
  const pending = state.pendingSave
  if (pending === null) return Promise.resolve(NOTHING_SENT)
  environment.clearTimeout(pending.timer)
  state.pendingSave = null
  keepAsItStands(till, pending.ticket)
  void state.saves.save(pending.ticket, (latest) => send(till, latest)).then(pending.resolve)
  return pending.answer
}

/** Whether this page is sending the ticket, or will in a moment. */
export const isBeingSaved = ({ state }: Till, ticketId: string): boolean =>
  state.pendingSave?.ticket.id === ticketId || state.saves.isUnderWay(ticketId)

/** Something was changed here that the register has yet to take. What wasn't may be newer there, and isn't to be saved. */
export const isUnsaved = ({ state }: Till, ticketId: string): boolean =>
  state.ownTickets.has(ticketId) && !state.otherTabsTickets.has(ticketId)

/** Saves the current ticket with the register: at once, or when the changes pause. */
export const persistTicket = (till: Till, immediate = false): Promise<RegisterAnswer> => {
  const { state, environment } = till
  if (state.ticket === null) return Promise.resolve(NOTHING_SENT)
  const pending = state.pendingSave ?? begin(till, state.ticket)
  // Only sending it waits: other tabs of the till go on from here.
  keepTicket(till, state.ticket)
  if (immediate) return sendPendingSave(till)
  environment.clearTimeout(pending.timer)
  pending.timer = environment.setTimeout(() => void sendPendingSave(till), SAVE_DEBOUNCE_MS)
  return pending.answer
}

/** Has the register know at once what was changed here of the current ticket. */
export const saveChanges = (till: Till): Promise<RegisterAnswer> => {
  const { ticket } = till.state
  if (ticket === null || !isUnsaved(till, ticket.id)) return Promise.resolve(NOTHING_SENT)
  // It is kept already, unless another tab has just sent it: writing it down again would count it twice.
  if (till.state.pendingSave === null) begin(till, ticket)
  return sendPendingSave(till)
}
