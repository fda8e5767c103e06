import { tilesAtOnce } from "./catalogue/tiles-at-once.ts"
import type { TillWindow } from "./environment.ts"
import type { BootRecord } from "./records/boot.ts"
import type { Client } from "./records/client.ts"
import type { PayState } from "./records/payment.ts"
import type { RegisterState, TableStatus } from "./records/register-state.ts"
import type { LastSale, ZClosing } from "./records/sale.ts"
import type { OpenSheet } from "./records/sheets.ts"
import type { Ticket } from "./records/ticket.ts"
import type { RegisterAnswer, RegisterReply } from "./register/register-client.ts"
import type { Settings } from "./settings.ts"
import { SaveOrder } from "./ticket/save-order.ts"
import type { PendingSave } from "./ticket/save-ticket.ts"

export type View = "floor" | "waiting" | "order" | "pay"
export type Menu = "apps" | "acct" | "shop" | "staff"

/** What the till works on, in memory alone. Modules change it and then call `render`. */
export interface TillState {
  view: View
  ticket: Ticket | null
  sheet: OpenSheet | null
  pay: PayState | null
  client: Client | null
  staff: BootRecord["staff"] | null
  register: RegisterState
  stock: Readonly<Record<string, number>> | null
  /** At most one is open. */
  menu: Menu | null
  floor: { section: string; status: TableStatus | "all"; search: string; mode: "map" | "list" }
  /** `open`: on a narrow screen the catalogue stands in the ticket's place. */
  catalogue: { category: string; search: string; brand: string; open: boolean; shown: number }
  /** Addresses of pictures that could not be loaded. */
  readonly brokenPictures: Set<string>
  lastSale: LastSale | null
  closing: ZClosing | null
  /** The line that the next drawing scrolls to. */
  lineToReveal: string | null
  /** Where the pointer went down. */
  readonly press: { onScrim: boolean }
  /** The ticket that waited for its customer, or is to: it waits with them whenever it is left. */
  heldTicket: string | null
  /** A change of the ticket that will be sent in a moment. */
  pendingSave: PendingSave | null
  /**
   * Tickets that are here otherwise than at the register: it has yet to hear of their last change, or refused it. What it
   * tells of them isn't taken over.
   */
  readonly ownTickets: Set<string>
  /** Those of them whose last change another tab of the till made: there is nothing to save from here. */
  readonly otherTabsTickets: Set<string>
  /** Each ticket that was worked on, as the register had it when both last agreed. */
  readonly agreed: Map<string, Ticket>
  readonly saves: SaveOrder
  /** Tickets that were settled or voided here: a save that still waits would open one again. */
  readonly closedTickets: Set<string>
  /** Tickets that the register is asked to drop. Until it has answered, they are open and their tables taken. */
  readonly leavingTickets: Map<string, Promise<RegisterAnswer>>
  /** What waits for the register and must not begin twice. */
  readonly busy: { settle: boolean; service: boolean; print: boolean; hold: boolean }
  /**
   * Tickets whose settlement got no answer in time: validating one again must not count it twice. Each has what ends when
   * that answer can no longer come.
   */
  readonly unconfirmedTickets: Map<string, Promise<unknown>>
  /** Cheques to cash later that were put on their list from here. */
  readonly listedCheques: Set<string>
  /** The late answer of an earlier settlement, for the one that is on its way now. */
  heldReply: { readonly ticketId: string; readonly reply: RegisterReply } | null
}

const EMPTY_REGISTER: RegisterState = { tickets: {}, tables: {}, shift: null, summary: {}, sales: [] }

const NARROW = "(max-width: 600px)"

export const firstState = (settings: Settings, window: TillWindow): TillState => ({
  view: "floor",
  ticket: null,
  sheet: null,
  pay: null,
  client: null,
  staff: settings.boot.staff ?? null,
  register: { ...EMPTY_REGISTER, ...settings.boot.state },
  stock: settings.boot.stock ?? null,
  menu: null,
  floor: { section: "all", status: "all", search: "", mode: window.matchMedia(NARROW).matches ? "list" : "map" },
  catalogue: {
    category: settings.categories[0]?.id ?? "",
    search: "",
    brand: "",
    open: false,
    shown: tilesAtOnce(window),
  },
  brokenPictures: new Set(),
  lastSale: null,
  closing: null,
  lineToReveal: null,
  press: { onScrim: false },
  heldTicket: null,
  pendingSave: null,
  ownTickets: new Set(),
  otherTabsTickets: new Set(),
  agreed: new Map(),
  saves: new SaveOrder(),
  closedTickets: new Set(),
  leavingTickets: new Map(),
  busy: { settle: false, service: false, print: false, hold: false },
  unconfirmedTickets: new Map(),
  listedCheques: new Set(),
  heldReply: null,
})
