/*
 * Joins a till's state, helpers, register calls and sheet controls into one flat object for
 * callers outside it. All parts work on the same till, so a call here acts on the till's own
 * state. Settings are read once, when the object is built, while state is handed out through
 * functions: call them again after a change rather than keep an earlier result.
 */
import { esc } from "./markup/html.ts"
import { icon } from "./markup/icons.ts"
import { shellText } from "./markup/sheet-shell.ts"
import type { OpenSheet } from "./records/sheets.ts"
import type { Payload, RegisterOperation, RegisterReply } from "./register/register-client.ts"
import { eur, r2, ticketDiscount, ticketTotal } from "./rules/money.ts"
import { whoServes } from "./ticket/current-ticket.ts"
import { persistTicket } from "./ticket/save-ticket.ts"
import type { Notice, Till } from "./till.ts"

/** What a customer's display shows. */
const customerBasket = ({ state }: Till) => {
  const { ticket, view } = state
  // Outside the order and pay views the display gets an empty basket with zero totals, even while
  // a ticket is open.
  if (ticket === null || (view !== "order" && view !== "pay")) return { lines: [], total: 0, discount: 0 }
  // Names are cut to 120 characters. A line of 3 at 2.50 gives r2(7.50), but the basket's total
  // comes from ticketTotal, not from adding up these lines.
  const lines = ticket.lines.map(({ name, qty, unit }) => ({
    name: name.slice(0, 120),
    qty,
    unit,
    total: r2(unit * qty),
  }))
  return { lines, total: ticketTotal(ticket), discount: ticketDiscount(ticket) }
}

const records = ({ settings, state }: Till) => ({
  shop: settings.boot.shop ?? null,
  q: settings.shopQuery,
  est: settings.establishment,
  boot: settings.boot,
  term: settings.terminal,
  features: settings.features,
  words: settings.words,
  cur: () => state.ticket,
  pay: () => state.pay,
  state: () => state.register,
  client: () => state.client,
  view: () => state.view,
  sheet: () => state.sheet,
  staff: () => state.staff,
  extBoot: (name: string) => settings.boot.ext?.[name] ?? null,
})

const tools = (till: Till) => ({
  esc,
  eur,
  r2,
  svg: (paths: string, size?: number) => icon(paths, size).text,
  uid: till.newId,
  toast: (message: string, kind?: Notice) => till.toast(message, kind),
  sheetShell: shellText,
})

const registerMembers = (till: Till) => ({
  online: () => till.register.online(),
  absorb: (reply: RegisterReply) => till.register.absorb(reply),
  api: (operation: RegisterOperation, payload?: Payload) => till.register.send(operation, payload),
  // Unlike api, this goes through register.call and takes a timeout; settlement catches
  // RegisterFailure around that same method.
  apiRaw: (operation: RegisterOperation, payload?: Payload, timeoutMillis?: number) =>
    till.register.call(operation, payload, timeoutMillis),
  // Only a literal true asks for an immediate save; an omitted argument passes false.
  save: (immediate?: boolean) => persistTicket(till, immediate === true),
})

/** The members of `qevPos` that belong to no module. */
export const publicInterface = (till: Till) => ({
  ...records(till),
  ...tools(till),
  ...registerMembers(till),
  can: till.can,
  who: () => whoServes(till),
  render: till.render,
  openSheet: (sheet: OpenSheet | null) => till.open(sheet),
  closeSheet: () => till.open(null),
  customerBasket: () => customerBasket(till),
  // A drawing keeps every element that stays, and so its scroll position.
  keepScroll: (_selector: string) => {},
})
