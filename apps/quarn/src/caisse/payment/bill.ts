/*
 * Draws the ticket being paid as a bill to read, with a button back to the order. Each line
 * becomes a row, and nothing here changes the till's state. In retail, a line with an initial
 * price also shows that price, once per unit in the small print and once struck through for the
 * whole quantity.
 */
import { initialPriceOf } from "../catalogue/markdown.ts"
import { html, type Markup, NOTHING } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import type { Line } from "../records/ticket.ts"
import { eur, lineTotal, r2 } from "../rules/money.ts"
import type { Till } from "../till.ts"

const details = (till: Till, line: Line): Markup => {
  const before = till.settings.retail ? initialPriceOf(line) : 0
  const mods = line.mods.map(({ name }) => name).join(", ")
  // Goes out only together with the initial price, so a line without one shows no offer.
  const offer = line.ofr?.name ? ` · Offre : ${line.ofr.name}` : ""
  return html`
    ${mods ? html`<small>${mods}</small>` : null}
    ${before > 0 ? html`<small>Prix initial ${eur(before)}${offer}</small>` : null}
  `
}

const row = (till: Till, line: Line): Markup => {
  // Stays 0 outside retail, which hides the struck price. It is a unit price: 12.50 on a line of 3
  // is struck as 37.50.
  const before = till.settings.retail ? initialPriceOf(line) : 0
  return html`
    <div class="bill-row" data-key="${line.lineId}">
      <span class="soft">${line.qty}×</span>
      <span class="bill-what">${line.name}${details(till, line)}</span>
      ${before > 0 ? html`<span class="struck">${eur(r2(before * line.qty))}</span>` : null}
      <b>${eur(lineTotal(line))}</b>
    </div>
  `
}

/** What is being paid, to look at. */
export const billView = (till: Till): Markup => {
  const { ticket } = till.state
  if (ticket === null) return NOTHING
  const covers = till.settings.features.covers ? `${ticket.covers} couv. · ` : ""
  return html`
    <section class="bill wide-only" aria-label="Note">
      <header class="tk-head">
        <button type="button" class="ink icon-button" data-act="tab:order" aria-label="Retour à la commande">${glyph("back")}</button>
        <div class="tk-title"><h2>${ticket.label}</h2><div class="tk-sub">${covers}${ticket.lines.length} articles</div></div>
      </header>
      <div class="bill-body" data-key="bill:${ticket.id}">${ticket.lines.map((line) => row(till, line))}</div>
    </section>
  `
}
