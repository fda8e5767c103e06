import type { RegisterTicket } from "../records/register-state.ts"
import type { Line, Ticket } from "../records/ticket.ts"
import { queueKey, subjectOf } from "../register/offline-queue.ts"
import { listed, withoutTicket, withTicket } from "../rules/open-tickets.ts"
import type { Till } from "../till.ts"
import { followRegister } from "./current-ticket.ts"
import { lineName } from "./lines.ts"
import type { SentLine, SentTicket } from "./save-ticket.ts"

/** What was sent of a line names neither the article nor its options. */
const lineOf = ({ settings }: Till, sent: SentLine): Line => {
  const item = settings.itemOf.get(sent.itemId)
  const variant = item?.variants?.find(({ id }) => id === sent.variantId)
  const options = item?.mods?.flatMap((group) => group.options) ?? []
  return {
    ...sent,
    name: sent.name ?? (item ? lineName(item, variant) : sent.itemId),
    course: settings.categoryOf.get(item?.catId ?? "")?.course ?? "main",
    mods: options.filter(({ id }) => sent.mods.includes(id)).map(({ id, name, price = 0 }) => ({ id, name, price })),
  }
}

const ticketOf = (till: Till, sent: SentTicket, ts: number): RegisterTicket => {
  const known: Partial<Ticket> = till.state.register.tickets[sent.id] ?? {}
  const {
    no = null,
    server = till.settings.operator,
    openedAt = new Date(Number(ts) || Date.now()).toISOString(),
  } = known
  return listed({ ...sent, no, server, openedAt, lines: sent.lines.map((line) => lineOf(till, line)) })
}

/** A page comes with what the register knows. What an earlier one, or another tab, could not send is newer. */
const showWaiting = (till: Till): ReadonlySet<string> => {
  const { register, ownTickets, leavingTickets } = till.state
  const shown = new Set<string>()
  for (const entry of till.register.waiting()) {
    const { op, payload, ts } = entry
    const ticketId = subjectOf(payload)
    if (ticketId === undefined || (op !== "saveTicket" && op !== "voidTicket") || leavingTickets.has(ticketId)) continue
    ownTickets.add(ticketId)
    shown.add(ticketId)
    // It stands there already, as it was changed.
    if (till.register.isOwn(entry)) continue
    const now =
      op === "voidTicket"
        ? withoutTicket(register, ticketId)
        : withTicket(register, ticketOf(till, payload.ticket as SentTicket, ts))
    Object.assign(register, now)
  }
  return shown
}

/** Shows what waits, also while other tabs of the till add to it and send it. */
export const followWaiting = (till: Till): void => {
  showWaiting(till)
  const follow = ({ key }: { readonly key: string | null }): void => {
    if (key !== queueKey(till.settings.shopKey)) return
    const { ownTickets, otherTabsTickets, saves, leavingTickets } = till.state
    const shown = showWaiting(till)
    for (const entry of till.register.waiting())
      if (!till.register.isOwn(entry)) otherTabsTickets.add(subjectOf(entry.payload) ?? "")
    // Another tab had the register take the others, also what was changed in this one.
    for (const id of ownTickets)
      if (!shown.has(id) && !till.register.keeps(id) && !saves.isUnderWay(id) && !leavingTickets.has(id))
        ownTickets.delete(id)
    followRegister(till)
    till.render()
  }
  till.environment.window.addEventListener("storage", follow)
}
