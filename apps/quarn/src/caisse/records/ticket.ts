import type { Course } from "./catalogue.ts"

export type Discount = { readonly type: "pct" | "amt"; readonly value: number }

/** The ticket being worked on, and each open ticket of the register. */
export interface Ticket {
  readonly id: string
  /** Given by the register at the first save. */
  no: number | null
  readonly type: "counter" | "table"
  readonly tableId: string | null
  label: string
  covers: number
  readonly server: string
  readonly openedAt: string
  discount: Discount | null
  lines: Array<Line>
}

interface LineModifier {
  readonly id: string
  readonly name: string
  readonly price: number
}

export interface Line {
  readonly lineId: string
  readonly itemId: string
  readonly variantId?: string
  /** A free item, which no catalogue holds. */
  readonly custom?: boolean
  readonly name: string
  qty: number
  /** Euros for one, with its modifiers. */
  unit: number
  readonly vat: number
  readonly course: Course
  readonly mods: ReadonlyArray<LineModifier>
  note: string
  seat: number
  sent: boolean
  sentAt: string | null
  hold: boolean
  readonly sku?: string
  /** The price before a markdown. */
  base?: number
  /** The price list that the register applied. */
  list?: string
  listName?: string
  /** An offer that the register applied. */
  ofr?: { readonly id: string; readonly name: string; readonly cents: number }
  fm?: FormulaMark
  readonly ext?: LineSource
  readonly adm?: unknown
  readonly savBill?: unknown
}

/** Where a line of an add-on comes from. */
interface LineSource {
  readonly kind?: string
  readonly ref?: string
}

/** The formula that a line belongs to. */
export interface FormulaMark {
  readonly id: string
  /** Shared by the lines of one added formula. */
  readonly g: string
  readonly n: string
  readonly s: string
  readonly sn: string
  readonly p: number
  readonly sup?: number
}
