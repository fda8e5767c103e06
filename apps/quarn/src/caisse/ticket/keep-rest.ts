import type { Line, Ticket } from "../records/ticket.ts"
import { listed, withTicket } from "../rules/open-tickets.ts"
import type { Till } from "../till.ts"
import { saveTicket } from "./save-ticket.ts"

/** What was added to a ticket that turns out to be closed waits on a ticket of its own. */
export const keepRest = (till: Till, closed: Ticket, lines: ReadonlyArray<Line>): void => {
  if (lines.length === 0) return
  const rest: Ticket = { ...closed, id: till.newId("tk"), no: null, discount: null, lines: [...lines] }
  Object.assign(till.state.register, withTicket(till.state.register, listed(rest)))
  void saveTicket(till, rest)
  till.toast("Les articles ajoutés depuis attendent sur un nouveau ticket.")
}
