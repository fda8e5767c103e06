import type { RegisterTicket } from "../records/register-state.ts"
import type { Line, Ticket } from "../records/ticket.ts"
import { type Payload, type RegisterAnswer, RegisterFailure } from "../register/register-client.ts"
import { listed } from "../rules/open-tickets.ts"
import { takeChanges, withVersion } from "../rules/take-changes.ts"
import type { Till } from "../till.ts"
import { confirmLater } from "./confirm-save.ts"
import { ownCopy } from "./own-copy.ts"
import { applyServerOffers } from "./server-offers.ts"

const SAVE_DEBOUNCE_MS = 320

export interface PendingSave {
  readonly ticket: Ticket
  timer: unknown
  /** Everyone who changed the ticket since the last save waits for the same answer. */
  readonly answer: Promise<RegisterAnswer>
  readonly resolve: (answer: RegisterAnswer) => void
}

const NOTHING_SENT: RegisterAnswer = { status: 0, j: {} }

const linePayload = (till: Till, line: Line): Payload => ({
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

const ticketPayload = (till: Till, { id, type, tableId, label, covers, discount, lines }: Ticket): Payload => ({
  id,
  type,
  tableId,
  label,
  covers,
  discount,
  lines: lines.map((line) => linePayload(till, line)),
})

const tellRefusal = (till: Till, { status, j }: RegisterAnswer): void => {
  if (status === 403) till.toast("Remise : rôle insuffisant", "error")
  else if (!till.addOns.takes("saveError", j.error ?? "", j, status))
    till.toast(j.error === "table_busy" ? "Table déjà occupée" : "Échec d'enregistrement", "error")
}

/** What the register made of the ticket: its number, its offers. */
const takeSaved = (till: Till, ticket: Ticket, { j }: RegisterAnswer): void => {
  till.register.absorb(j)
  const saved = till.state.register.tickets[ticket.id]
  if (till.state.ticket !== ticket || saved === undefined) return
  ticket.no = saved.no ?? ticket.no
  if (till.settings.retail && applyServerOffers(ticket, saved) && till.state.view !== "floor") till.render()
  till.addOns.tell("afterSave", ticket, saved)
}

type Standing = "open" | "closed" | "unknown"

/**
 * A save replaces all that the register has of a ticket, and could open one again that is closed. So what others did to it
 * is asked first; of a ticket that may be sold, nothing is saved until the register has said that it isn't.
 */
const standingOf = async ({ state, register }: Till, { id }: Ticket): Promise<Standing> => {
  const unconfirmed = state.unconfirmedTickets.get(id)
  await unconfirmed
  const isTold = unconfirmed !== undefined || state.known.has(id) || register.holdsSave(id)
  try {
    const shop = isTold ? await register.catchUp() : null
    const isSold = shop === null ? unconfirmed !== undefined : shop.sales?.some(({ ticketId }) => ticketId === id)
    return isSold || state.closedTickets.has(id) ? "closed" : "open"
  } catch {
    return unconfirmed === undefined ? "unknown" : "closed"
  }
}

const savePayload = (till: Till, ticket: Ticket): Payload => ({ ticket: ticketPayload(till, ticket) })

/** Once a save is on its way, nobody knows which version the register has until it answers. */
const expectVersion = ({ state }: Till, shown: RegisterTicket): void => {
  const versions = state.known.get(shown.id)
  if (versions !== undefined) state.known.set(shown.id, withVersion(versions, shown))
}

/** What a save that waited sends now; `null` when nothing is left to save. */
export const lateSave = async (till: Till, ticketId: string): Promise<Payload | null> => {
  const { unconfirmedTickets, ownTickets } = till.state
  const waiting = ownCopy(till, ticketId)
  if (waiting === undefined) return null
  const standing = await standingOf(till, waiting)
  if (standing === "unknown") throw new RegisterFailure("network")
  if (standing === "closed") {
    if (unconfirmedTickets.has(ticketId)) ownTickets.set(ticketId, listed(waiting))
    return null
  }
  const latest = ownCopy(till, ticketId) ?? waiting
  expectVersion(till, listed(latest))
  return savePayload(till, latest)
}

/** Another till opened the table first: both go on with its ticket. Answers whether there is one. */
const joinTable = async ({ state, register }: Till, ticket: Ticket): Promise<boolean> => {
  const shop = await register.fetchState().catch(() => null)
  const theirs = shop?.tickets?.[shop.tables?.[ticket.tableId ?? ""]?.ticketId ?? ""]
  if (theirs === undefined || theirs.id === ticket.id) return false
  state.ownTickets.delete(ticket.id)
  register.close(ticket.id)
  takeChanges(ticket, { ...ticket, lines: [] }, theirs)
  Object.assign(ticket, { id: theirs.id, no: theirs.no })
  state.known.set(theirs.id, [theirs])
  return true
}

const send = async (till: Till, ticket: Ticket): Promise<RegisterAnswer> => {
  const { ownTickets } = till.state
  const standing = await standingOf(till, ticket)
  if (standing === "closed") return NOTHING_SENT
  const [payload, shown] = [savePayload(till, ticket), listed(ticket)]
  ownTickets.set(ticket.id, shown)
  if (standing === "open") expectVersion(till, shown)
  try {
    const road = standing === "open" ? till.register.send : till.register.keep
    const answer = await road("saveTicket", payload, shown)
    if (answer.status >= 400) {
      tellRefusal(till, answer)
      if (answer.j.error === "table_busy" && (await joinTable(till, ticket))) return send(till, ticket)
    } else {
      // Unless it changed again meanwhile.
      if (ownTickets.get(ticket.id) === shown) ownTickets.delete(ticket.id)
      takeSaved(till, ticket, answer)
      if (!answer.offline) confirmLater(till, ticket.id, (latest) => saveTicket(till, latest))
    }
    return answer
  } catch {
    // Nobody is signed in any more, and the page is leaving.
    return { status: 0, j: { ok: false } }
  }
}

export const saveTicket = (till: Till, ticket: Ticket): Promise<RegisterAnswer> => {
  const { saves, ownTickets } = till.state
  ownTickets.set(ticket.id, listed(ticket))
  return saves.save(ticket, (latest) => send(till, latest))
}

/** A table that was opened while the register was away may have been opened by another till, too. */
export const saveOnBusyTable = async (till: Till, ticketId: string): Promise<boolean> => {
  const own = ownCopy(till, ticketId)
  if (own === undefined || !(await joinTable(till, own))) return false
  void saveTicket(till, own)
  return true
}

/** Tries again what wasn't saved while nobody could say whether the ticket is sold. */
export const saveUnconfirmed = (till: Till): void => {
  const { unconfirmedTickets, ownTickets, ticket } = till.state
  for (const id of unconfirmedTickets.keys()) {
    const own = ownTickets.get(id)
    if (own !== undefined) void saveTicket(till, ticket?.id === id ? ticket : own)
  }
}

const begin = (till: Till, ticket: Ticket): PendingSave => {
  const { promise, resolve } = Promise.withResolvers<RegisterAnswer>()
  const pending: PendingSave = { ticket, timer: undefined, answer: promise, resolve }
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

/** Sends at once what a change left to send. */
export const sendPendingSave = (till: Till): Promise<RegisterAnswer> => {
  const { state, environment } = till
  const pending = state.pendingSave
  if (pending === null) return Promise.resolve(NOTHING_SENT)
  environment.clearTimeout(pending.timer)
  state.pendingSave = null
  void saveTicket(till, pending.ticket).then(pending.resolve)
  return pending.answer
}

/** Saves the current ticket with the register: at once, or when the changes pause. */
export const persistTicket = (till: Till, immediate = false): Promise<RegisterAnswer> => {
  const { state, environment } = till
  if (state.ticket === null) return Promise.resolve(NOTHING_SENT)
  const pending = state.pendingSave ?? begin(till, state.ticket)
  if (immediate) return sendPendingSave(till)
  environment.clearTimeout(pending.timer)
  pending.timer = environment.setTimeout(() => void sendPendingSave(till), SAVE_DEBOUNCE_MS)
  return pending.answer
}
