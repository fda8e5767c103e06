import type { Till, TillModule } from "../till.ts"
import { openCounterTicket } from "./current-ticket.ts"
import { sendCourseToKitchen, sendToKitchen } from "./kitchen.ts"
import { leaveTicket, parkTicket } from "./leaving.ts"
import { addItemLine, changed, changeLineQuantity, type NewLine } from "./lines.ts"
import { holdAgain } from "./parked-tickets.ts"
import { enterAgain, reopenTicket } from "./reopen-ticket.ts"
import { sendPendingSave } from "./save-ticket.ts"
import { stepped } from "./stepped.ts"
import { ticketView } from "./ticket-view.ts"

const changeCovers = (till: Till, argument: string): void => {
  const { ticket } = till.state
  if (ticket === null) return
  ticket.covers = stepped(ticket.covers, argument)
  changed(till)
}

const showHalf = (till: Till, open: boolean): void => {
  till.state.catalogue.open = open
  till.render()
}

/** Adds an item from outside the till's own screens, on a new ticket if there is none. */
const add = (
  till: Till,
  item: unknown,
  { mods, ...options }: NewLine & { readonly mods?: NewLine["modifiers"] } = {},
) => {
  const known = till.settings.itemOf.get((item as { readonly id?: string } | null)?.id ?? "")
  if (!item) return
  if (till.state.ticket === null) openCounterTicket(till)
  addItemLine(till, known ?? (item as never), { ...options, modifiers: mods ?? [] })
}

export const ticket: TillModule = {
  screens: { ticket: ticketView },
  verbs: {
    quick: openCounterTicket,
    back: leaveTicket,
    cov: changeCovers,
    "tomenu-mobile": (till) => showHalf(till, true),
    "toticket-mobile": (till) => showHalf(till, false),
    qinc: (till, lineId) => changeLineQuantity(till, lineId, 1),
    qdec: (till, lineId) => changeLineQuantity(till, lineId, -1),
    send: sendToKitchen,
    sendcourse: sendCourseToKitchen,
    park: parkTicket,
    jumpticket: (till, ticketId) => enterAgain(till, reopenTicket(till, ticketId) ?? []),
  },
  start: (till) =>
    till.environment.window.addEventListener("pagehide", () => {
      holdAgain(till)
      void sendPendingSave(till)
    }),
  api: (till) => ({ add: (item: unknown, options?: NewLine) => add(till, item, options) }),
}
