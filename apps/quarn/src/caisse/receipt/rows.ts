/*
 * Provides the small markup pieces for lines of text, rows with a value on the right, VAT rates
 * and dates.
 */
import { html, type Markup, type Piece } from "../markup/html.ts"
import type { VatGroup } from "../records/sale.ts"
import { eur } from "../rules/money.ts"

/** The rows that receipts and closing reports are made of. */

export const RULE = html`<hr>`

export const centred = (text: Piece, look: "" | "title" | "small" | "seal" = "small"): Markup =>
  html`<div class="rc-line center ${look}">${text}</div>`

export const row = (text: Piece, right: Piece, look: "" | "small" | "grand" = ""): Markup =>
  html`<div class="rc-row ${look}"><span>${text}</span><span>${right}</span></div>`

/** 0.055 as "5,5". */
const percentText = (rate: number): string => String(Math.round(rate * 10_000) / 100).replace(".", ",")

/**
 * A rate of 0.1 on 13.18 gives "TVA 10% (HT 13,18 €)". Missing groups give no rows.
 */
export const vatRows = (groups: ReadonlyArray<VatGroup> = []): ReadonlyArray<Markup> =>
  groups.map(({ rate, ht, tva }) => row(`TVA ${percentText(rate)}% (HT ${eur(ht)})`, eur(tva), "small"))

export const frenchMoment = (moment: string | undefined): string => {
  // A missing moment becomes an invalid date, which yields an empty text instead of "Invalid
  // Date". Valid ones are shown in the time zone of the device.
  const date = new Date(moment ?? "")
  return Number.isNaN(date.getTime()) ? "" : date.toLocaleString("fr-FR")
}
