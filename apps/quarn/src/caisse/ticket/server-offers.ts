import type { Line, Ticket } from "../records/ticket.ts"

const takeOffer = (line: Line, saved: Line): boolean => {
  const { ofr, unit, base } = saved
  if (ofr === undefined) {
    if (line.ofr === undefined) return false
    delete line.ofr
    line.unit = unit
    if (typeof base === "number") line.base = base
    else delete line.base
    return true
  }
  const changed = line.ofr?.id !== ofr.id || line.unit !== unit
  line.ofr = { id: ofr.id, name: ofr.name, cents: ofr.cents }
  line.unit = unit
  if (typeof base === "number") line.base = base
  return changed
}

/** Takes the offers that the register applied onto the ticket's lines. Answers whether a line changed. */
export const applyServerOffers = (ticket: Ticket, saved: Ticket): boolean => {
  const savedLines = new Map(saved.lines.map((line) => [line.lineId, line]))
  const changes = ticket.lines.map((line) => {
    const own = savedLines.get(line.lineId)
    return own !== undefined && takeOffer(line, own)
  })
  return changes.includes(true)
}
