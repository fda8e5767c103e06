import type { Line, Ticket } from "../records/ticket.ts"
import type { Till } from "../till.ts"

const isSame = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other)

/** What others made of something, with what was changed here since all had it as it was `before`. */
const merged = <Thing extends object>(there: Thing, here: Thing, before: Thing): Thing => {
  const changes = Object.entries(here).filter(([name, value]) => !isSame(value, before[name as keyof Thing]))
  return { ...there, ...Object.fromEntries(changes) }
}

type Lines = ReadonlyArray<Line>

const mergedLines = (there: Lines, here: Lines, before: Lines): Array<Line> => {
  const all = new Map([...there, ...here].map((line) => [line.lineId, line]))
  return [...all.values()].flatMap((line) => {
    // Who lacks a line has none of it.
    const lineOf = (lines: Lines) => lines.find(({ lineId }) => lineId === line.lineId) ?? { ...line, qty: 0 }
    const [others, own, was] = [lineOf(there), lineOf(here), lineOf(before)]
    const qty = others.qty + own.qty - was.qty
    return qty > 0 ? [Object.assign(own, merged(others, own, was), { qty })] : []
  })
}

/** A save says what the whole ticket is, also what other tills did with it since the register last told of it. */
export const takeOthersChanges = async (till: Till, ticket: Ticket): Promise<void> => {
  const { agreed } = till.state
  const before = agreed.get(ticket)
  if (before === undefined) return
  const shop = await till.register.fetchState().catch(() => null)
  const there = shop?.tickets?.[ticket.id]
  if (there === undefined || agreed.get(ticket) !== before || isSame(there, before)) return
  agreed.set(ticket, there)
  const lines = mergedLines(there.lines, ticket.lines, before.lines)
  Object.assign(ticket, merged<Ticket>(there, ticket, before), { lines })
  till.render()
}
