/*
 * Turns a print document's blocks into receipt markup, and separately adds price and offer rows to
 * a list of blocks. The two steps share only the block shape, so enriched blocks can be drawn like
 * the register's own. Enriching returns a new list and finds an item's row by its exact text.
 */
import { initialPriceOf } from "../catalogue/markdown.ts"
import { html, type Markup } from "../markup/html.ts"
import type { DocumentBlock, PrintDocument } from "../records/sale.ts"
import type { Line } from "../records/ticket.ts"
import { eur, r2 } from "../rules/money.ts"
import { logoBitmapToSvg } from "./logo.ts"
import { RULE } from "./rows.ts"

const blockMarkup = ({ text = "", right, align, style }: DocumentBlock): Markup => {
  if (style === "rule") return RULE
  const look = style === "title" || style === "small" ? ` ${style}` : ""
  // An empty string on the right still makes a two-column row; only null or undefined gives a
  // single line, the one form that honours centring.
  if (right !== undefined && right !== null) {
    return html`<div class="rc-row${look}"><span>${text}</span><span>${right}</span></div>`
  }
  return html`<div class="rc-line${align === "center" ? " center" : ""}${look}">${text}</div>`
}

/** A document of the register, as it comes out of the printer. */
export const renderDocumentBlocks = ({ logo, blocks = [] }: PrintDocument): Markup =>
  html`<div class="rc">${logoBitmapToSvg(logo)}${blocks.map(blockMarkup)}</div>`

const addedRows = (item: Line, withBase: boolean, withOffer: boolean): ReadonlyArray<DocumentBlock> => {
  const base = withBase ? initialPriceOf(item) : 0
  const offer = withOffer ? item.ofr?.name : undefined
  return [
    ...(base > 0 ? [{ text: "  Prix initial", right: eur(r2(base * item.qty)), style: "small" }] : []),
    ...(offer ? [{ text: `  Offre ${offer}`, style: "small" }] : []),
  ]
}

/** Says what each reduced item cost before and which offer it has, where the register's document doesn't. */
export const enrichReceiptBlocks = (
  blocks: ReadonlyArray<DocumentBlock>,
  items: ReadonlyArray<Line>,
): ReadonlyArray<DocumentBlock> => {
  // One match anywhere turns that kind of row off for the whole document, so enriching a list
  // again doesn't repeat the rows.
  const withBase = !blocks.some(({ text }) => text?.includes("Prix initial"))
  const withOffer = !blocks.some(({ text }) => text?.trimStart().startsWith("Offre "))
  const added = new Map<string | undefined, ReadonlyArray<DocumentBlock>>()
  for (const item of items) {
    const [text, rows] = [`${item.qty} × ${item.name}`, addedRows(item, withBase, withOffer)]
    // Items with the same quantity and name share a key, and the first one that has rows to add
    // wins.
    if (rows.length > 0 && !added.has(text)) added.set(text, rows)
  }
  return blocks.flatMap((block) => {
    const rows = block.right === undefined ? undefined : added.get(block.text)
    if (rows === undefined) return [block]
    // Added rows appear once per key. With an initial price of 30, "2 × Pull" is followed by a row
    // for 60, and a later block with the same text gets none.
    added.delete(block.text)
    return [block, ...rows]
  })
}
