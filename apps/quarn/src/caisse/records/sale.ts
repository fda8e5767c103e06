/*
 * Holds the records around a settled sale, from its payments and VAT to the printable document and
 * the day's closing report. The register's data is read-only, while `LastSale` and `ZClosing` stay
 * writable because the till updates them after printing. `LastSale` gathers what the receipt sheet
 * and the print action share.
 */
import type { Line } from "./ticket.ts"

export interface Payment {
  readonly method: string
  readonly amount: number
  readonly tendered?: number
  /**
   * What goes back to the customer: 20 tendered for 14.50 leaves 5.50.
   */
  readonly change?: number
  readonly ref?: string
  /** A cheque to be cashed later; it stays in the till. */
  readonly chq?: { readonly due: string; readonly drawer: string; readonly number: string }
}

/** The register's record of a settled sale. */
export interface Sale {
  readonly id?: string
  readonly ticketId: string
  readonly no?: number
  readonly label?: string
  readonly covers?: number
  readonly settledAt?: string
  readonly items?: ReadonlyArray<Line>
  readonly discount?: number
  readonly tip?: number
  /** After the discount, without the tip. */
  readonly total: number
  readonly vat?: ReadonlyArray<VatGroup>
  readonly payments?: ReadonlyArray<Payment>
  readonly fiscalNo?: number
  /**
   * Number of the duplicate, absent on the first receipt. `printDuplicate` sets it from the
   * register's answer.
   */
  readonly duplicata?: number
  readonly training?: boolean
  readonly hash?: string
  readonly sw?: string
}

export interface VatGroup {
  /**
   * A fraction: 0.1 is 10%, so `ht` 13.18 carries `tva` 1.32, and `ttc` would be 14.50.
   */
  readonly rate: number
  readonly ttc?: number
  readonly ht: number
  readonly tva: number
}

export interface LoyaltyResult {
  readonly clientName?: string
  readonly tier?: string
  readonly earned?: number
  readonly balance?: number
  readonly voucherReady?: { readonly cents: number; readonly months: number }
}

export interface RedemptionResult {
  readonly points?: number
  readonly eur?: number
}

/** The sale whose receipt is shown, and what came with it. */
export interface LastSale {
  /**
   * Replaced as a whole by a changed copy, since the fields of `Sale` are read-only.
   */
  sale: Sale
  /**
   * Null makes the till compose the receipt itself.
   */
  document: PrintDocument | null
  loyalty: LoyaltyResult | null
  redeemed: RedemptionResult | null
  /**
   * True from the first print request on; later requests then ask for a duplicate.
   */
  printed: boolean
}

export interface ZReport {
  readonly serviceDate?: string
  readonly closedAt?: string
  readonly salesCount?: number
  readonly covers?: number
  readonly byMethod?: ReadonlyArray<{ readonly method: string; readonly amount?: number; readonly count?: number }>
  readonly tips?: number
  readonly gross?: number
  readonly vat?: ReadonlyArray<VatGroup>
  readonly fiscal?: {
    readonly zNo?: number
    readonly totals?: { readonly ttc?: number }
    readonly perpetual?: { readonly ttc?: number }
    readonly sw?: string
    readonly hash?: string
    readonly training?: boolean
  }
}

export interface ZClosing {
  readonly report: ZReport
  document: PrintDocument | null
  printed: boolean
}

/** A document that the register composed for a printer. */
export interface PrintDocument {
  readonly version?: number
  readonly blocks?: ReadonlyArray<DocumentBlock>
  /**
   * `d` is Base64 with one bit per dot, so 16 by 1 dots take two bytes.
   */
  readonly logo?: { readonly w: number; readonly h: number; readonly d: string; readonly align?: string }
  readonly source?: { readonly seq?: number; readonly hash?: string }
  readonly training?: boolean
  /**
   * While this is set, the receipt sheet offers no e-mail button.
   */
  readonly provisional?: boolean
}

export interface DocumentBlock {
  readonly text?: string
  readonly right?: string
  readonly align?: string
  readonly style?: string
}
