import type { Payment } from "./sale.ts"

export type SplitMode = "full" | "equal" | "item" | "amount"

/** What was collected for the current ticket so far. */
export interface PayState {
  payments: Array<Payment>
  tip: number
  splitMode: SplitMode
  splitN: number
  /** The amount field as typed. */
  entry: string
  /** Lines already paid, and lines chosen for the next payment, when the bill is split by item. */
  readonly claimed: Record<string, true>
  sel: Record<string, true>
  redeem: { readonly points: number; readonly eur: number } | null
}
