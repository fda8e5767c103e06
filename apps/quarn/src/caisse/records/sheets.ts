import type { ClientRecord } from "./client.ts"

/** The fields of each sheet by its kind. A sheet of an add-on has a kind that stands nowhere here. */
interface SheetFields {
  covers: { readonly tableId: string; covers: number }
  modifier: { readonly itemId: string; sel: Record<string, Array<string>>; note: string }
  variant: { readonly itemId: string; ask?: string | null }
  preview: { readonly itemId: string }
  line: { readonly lineId: string }
  discount: {}
  rename: {}
  transfer: {}
  reserve: { readonly tableId: string }
  reserved: { readonly tableId: string }
  service: {}
  zreport: {}
  cash: Keypad & { readonly amount: number }
  tip: Keypad
  custom: { vat: number }
  receipt: { mail?: ReceiptMail | null }
  client: { q: string; results: ReadonlyArray<ClientRecord>; loading: boolean; create?: NewClient | null }
  redeem: {}
  chqd: { amount: string; readonly max: number; due: string; drawer: string; number: string; err: string }
  staffpin: { pin: string; sel: string | null; err: boolean; errMsg: string; busy: boolean }
  adh: { q: string; members: ReadonlyArray<Membership>; loading: boolean; error: string }
}

/** `fresh`: what is shown is a proposal, which the next key replaces. */
export interface Keypad {
  entry: string
  fresh: boolean
}

export interface ReceiptMail {
  email: string
  hint: string
  busy: boolean
}

export interface NewClient {
  name: string
  phone: string
  email: string
  street: string
  postcode: string
  city: string
  /** The client agrees to receive offers. */
  opt: boolean
  busy: boolean
  dup: ClientRecord | null
  dupBy: "phone" | "email"
}

export interface Membership {
  readonly id: string
  readonly name: string
  readonly no?: string
  readonly catName?: string
  readonly upToDate?: boolean
  readonly issues?: ReadonlyArray<string>
  readonly lines?: ReadonlyArray<{
    readonly due?: string
    readonly line?: {
      readonly name?: string
      readonly unitCents?: number
      readonly vat?: number
      readonly ext?: { readonly ref?: unknown }
    }
  }>
}

export type SheetKind = keyof SheetFields
export type SheetOf<Kind extends SheetKind> = { readonly kind: Kind } & SheetFields[Kind]

/** The one dialog that may lie over the screen. Code that waits for its answer compares the record itself. */
export type OpenSheet = { [Kind in SheetKind]: SheetOf<Kind> }[SheetKind]
