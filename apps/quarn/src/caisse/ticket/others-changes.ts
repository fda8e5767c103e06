import type { Line, Ticket } from "../records/ticket.ts"
import type { Till } from "../till.ts"
import type { SentTicket } from "./save-ticket.ts"

type Parts = Readonly<Record<string, unknown>>
type PartialTicket = { readonly lines: ReadonlyArray<Pick<Line, "lineId" | "qty" | "sent" | "fm">> }

const isSame = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other)

/** What is otherwise `there` than it ever was here. */
const othersParts = (there: object, had: ReadonlyArray<object>): Parts => {
  const isOthers = ([name, value]: readonly [string, unknown]): boolean => {
    const known = had.flatMap((version) => (name in version ? [(version as Parts)[name]] : []))
    return known.length > 0 && !known.some((one) => isSame(one, value))
  }
  return Object.fromEntries(Object.entries(there).filter(isOthers))
}

/** How many of each line the kitchen got from others, of those known here. */
const sentByOthers = (there: PartialTicket, had: ReadonlyArray<PartialTicket>): ReadonlyMap<string, number> => {
  const counts = new Map<string, number>()
  for (const { lineId, qty, sent, fm } of there.lines) {
    const known = had.flatMap(({ lines }) => lines.filter((line) => line.lineId === lineId))
    const isOwn = known.every((line) => line.sent) || known.some((line) => line.sent && line.qty === qty)
    // The lines of a formula change together.
    if (!sent || isOwn || fm !== undefined) continue
    counts.set(lineId, known.some((line) => line.qty === qty) ? qty : (known.at(-1)?.qty ?? 0))
  }
  return counts
}

/** What was added to a line that is in the kitchen by now is a line of its own, which the kitchen has yet to hear of. */
const splitBySent = <Kind extends PartialTicket>(ticket: Kind, counts: ReadonlyMap<string, number>): Kind => {
  const lines = ticket.lines.flatMap((line) => {
    const added = line.qty - (counts.get(line.lineId) ?? line.qty)
    if (added <= 0) return [line]
    const rest = { ...line, lineId: `${line.lineId}-2`, qty: added }
    return [{ ...line, qty: line.qty - added }, rest]
  })
  return { ...ticket, lines }
}

/**
 * Takes over into a ticket what others did with it `there`. `versions` are those that the register may have from here, the
 * newest last: what is like one of them was changed by nobody else.
 */
export const takeOthersChanges = <Kind extends PartialTicket>(
  there: Kind,
  ticket: Kind,
  versions: ReadonlyArray<PartialTicket>,
): void => {
  const counts = sentByOthers(there, versions)
  const here = splitBySent(ticket, counts)
  const had = versions.map((version) => splitBySent(version, counts))
  const lines = new Map([...there.lines, ...here.lines].map((line) => [line.lineId, line]))
  const merged = [...lines.values()].flatMap((line) => {
    const lineOf = ({ lines }: PartialTicket) => lines.find(({ lineId }) => lineId === line.lineId)
    const [theirs, own, known] = [lineOf(there), lineOf(here), had.map(lineOf)]
    const [qtyThere = 0, qtyHere = 0] = [theirs?.qty, own?.qty]
    const quantities = known.map((version) => version?.qty ?? 0)
    const last = quantities.at(-1) ?? 0
    const qty = quantities.includes(qtyThere) ? qtyHere : qtyThere + qtyHere - last
    const parts = othersParts(
      theirs ?? {},
      known.filter((version) => version !== undefined),
    )
    // The kitchen has yet to hear of what was added here.
    const unsent = own?.sent === false && qtyHere > last ? { sent: false, sentAt: null } : {}
    return qty > 0 ? [Object.assign(own ?? { ...line }, parts, unsent, { qty })] : []
  })
  Object.assign(ticket, othersParts(there, had), { lines: merged })
}

/** What is `there` of a ticket by others alone. */
export const othersPart = (there: SentTicket, had: ReadonlyArray<SentTicket>): SentTicket => {
  const ticket = { ...there, lines: [] }
  takeOthersChanges(there, ticket, had)
  return ticket
}

/** The register has taken a ticket as it was `sent`, and what others did with it. */
export const followSave = (till: Till, there: Ticket, sent: Ticket): void => {
  const { ticket, agreed } = till.state
  if (ticket?.id !== there.id) return
  agreed.set(there.id, there)
  const shown = JSON.stringify(ticket)
  takeOthersChanges(there, ticket, [sent])
  if (JSON.stringify(ticket) !== shown) till.render()
}
