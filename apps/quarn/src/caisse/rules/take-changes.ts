import type { RegisterTicket } from "../records/register-state.ts"
import type { Line, Ticket } from "../records/ticket.ts"

const TICKET_FIELDS = ["tableId", "label", "covers", "discount"] as const
const LINE_FIELDS = ["unit", "note", "seat", "sent", "sentAt", "hold", "base", "ofr"] as const

const same = (one: unknown, other: unknown): boolean => JSON.stringify(one ?? null) === JSON.stringify(other ?? null)

/** What was changed elsewhere, except where it was changed here too. */
const takeFields = <Of extends object>(fields: ReadonlyArray<keyof Of>, own: Of, before: Of, now: Of): void => {
  for (const field of fields) {
    if (same(own[field], before[field]) && !same(before[field], now[field])) own[field] = now[field]
  }
}

type Lines = { readonly lines: ReadonlyArray<Line> }

const byId = ({ lines }: Lines): ReadonlyMap<string, Line> => new Map(lines.map((line) => [line.lineId, line]))

/** Changes a ticket as others changed it between two moments, and keeps what was done to it here. */
export const takeChanges = (ticket: Ticket, before: Ticket, now: Ticket): void => {
  const [own, old, fresh] = [byId(ticket), byId(before), byId(now)]
  for (const lineId of new Set([...old.keys(), ...fresh.keys()])) {
    const [line, was, is] = [own.get(lineId), old.get(lineId), fresh.get(lineId)]
    const more = (is?.qty ?? 0) - (was?.qty ?? 0)
    if (line !== undefined) {
      line.qty += more
      if (was !== undefined && is !== undefined) takeFields(LINE_FIELDS, line, was, is)
    } else if (is !== undefined && more > 0) ticket.lines.push({ ...structuredClone(is), qty: more })
  }
  ticket.lines = ticket.lines.filter(({ qty }) => qty > 0)
  takeFields(TICKET_FIELDS, ticket as { -readonly [Field in keyof Ticket]: Ticket[Field] }, before, now)
}

const distance = (one: Lines, other: Lines): number => {
  const [lines, others] = [byId(one), byId(other)]
  return [...new Set([...lines.keys(), ...others.keys()])].reduce((sum, lineId) => {
    const [line, counterpart] = [lines.get(lineId), others.get(lineId)]
    const differing = line && counterpart ? LINE_FIELDS.filter((field) => !same(line[field], counterpart[field])) : []
    return sum + Math.abs((line?.qty ?? 0) - (counterpart?.qty ?? 0)) + differing.length
  }, 0)
}

/** What a ticket may have been at some moment, in the order in which that came about. */
export type Versions = readonly [RegisterTicket, ...Array<RegisterTicket>]

export const withVersion = (versions: Versions, ticket: RegisterTicket): Versions =>
  versions.some((version) => distance(version, ticket) === 0) ? versions : [...versions, ticket]

/** The version that a ticket was made from: the one that it is most like, the latest of equals. */
export const nearest = (versions: Versions, now: Lines): RegisterTicket =>
  versions.reduce((best, version) => (distance(version, now) <= distance(best, now) ? version : best))

/** What stands on a ticket beyond these lines. */
export const linesBeyond = (ticket: Ticket, lines: ReadonlyArray<Line>): ReadonlyArray<Line> => {
  const gone = byId({ lines })
  return ticket.lines
    .map((line) => ({ ...line, qty: line.qty - (gone.get(line.lineId)?.qty ?? 0) }))
    .filter(({ qty }) => qty > 0)
}
