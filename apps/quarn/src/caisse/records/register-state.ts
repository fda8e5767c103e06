import type { Sale } from "./sale.ts"
import type { Ticket } from "./ticket.ts"

export type TableStatus = "free" | "occupied" | "bill" | "reserved"

export interface TableState {
  readonly status?: TableStatus
  readonly ticketId?: string | null
  readonly covers?: number
  /** Of a reservation. */
  readonly name?: string
  readonly time?: string
}

/** An open ticket as the register keeps it. */
export type RegisterTicket = Ticket & { readonly total?: number }

export interface Shift {
  readonly open?: boolean
  readonly openedAt?: string
  readonly openedBy?: string
  readonly float?: number
}

interface Summary {
  readonly occupied?: number
  readonly covers?: number
  readonly serviceRevenue?: number
  readonly salesCount?: number
  readonly avgTicket?: number
  readonly byMethod?: ReadonlyArray<{ readonly method: string; readonly amount?: number; readonly count?: number }>
}

/** The register's view of the shop, kept current by its replies. */
export interface RegisterState {
  tickets: Readonly<Record<string, RegisterTicket>>
  tables: Readonly<Record<string, TableState>>
  shift: Shift | null
  summary: Summary
  sales: ReadonlyArray<Sale>
  serviceDate?: string
  training?: boolean
  /** Orders from a table's code that wait, by table. */
  qrWait?: Readonly<Record<string, number>>
  demo?: "shared" | "personal" | null
}
