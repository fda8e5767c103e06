/*
 * Joins the waiting list, the two ways of giving a ticket up and the discount into one part of the
 * till. A discount replaces the earlier one on the ticket, and `changed` then passes the change
 * on.
 */
import { r2 } from "../rules/money.ts"
import { typedAmount } from "../rules/typed-amount.ts"
import { changed } from "../ticket/lines.ts"
import type { Till, TillModule } from "../till.ts"
import { deleteWaitingTicket, voidCurrentTicket } from "./void-ticket.ts"
import { waitingTab, waitingView } from "./waiting.ts"

const applyDiscount = (till: Till, argument: string): void => {
  const { ticket } = till.state
  const percentage = /^pct:(\d+)/.exec(argument)?.[1]
  // An argument of another form changes nothing and leaves the sheet open.
  if (ticket === null || (percentage === undefined && argument !== "amt" && argument !== "clear")) return
  if (argument === "clear") ticket.discount = null
  else if (percentage !== undefined) ticket.discount = { type: "pct", value: Number(percentage) }
  else {
    const value = r2(typedAmount(till.field("disc-amt") ?? ""))
    // A typed amount that comes to nothing, such as "10%", keeps the discount the ticket had.
    if (value > 0) ticket.discount = { type: "amt", value }
  }
  till.state.sheet = null
  changed(till)
}

/** Tickets that wait: taking them up again, and giving them up. */
export const openTickets: TillModule = {
  screens: { waiting: waitingView },
  slots: { waitingTab },
  verbs: {
    delwaiting: deleteWaitingTicket,
    voidticket: voidCurrentTicket,
    disc: applyDiscount,
  },
}
