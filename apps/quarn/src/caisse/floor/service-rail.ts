/*
 * Draws the column beside the tables with the service's figures, the open tickets and two buttons.
 * The figure and button builders are exported because the counter's home view uses them too, so a
 * change to them shows in both.
 */
import { html, type Markup } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import { openTicketRows } from "../open-tickets/ticket-rows.ts"
import { eur } from "../rules/money.ts"
import type { Till } from "../till.ts"

/**
 * Takes the value ready for display; amounts have to be formatted by the caller.
 */
export const figure = (label: string, value: string | number, highlighted = false): Markup => html`
  <div class="figure${highlighted ? " highlighted" : ""}"><b>${value}</b><small>${label}</small></div>
`

export const newSaleButton = ({ settings }: Till): Markup => html`
  <button type="button" class="button primary" data-act="quick">${glyph("plus")}${settings.words.newSale}</button>
`

/**
 * A missing shift counts as closed. The action is the same either way and only the label changes.
 */
export const serviceButton = ({ settings, state }: Till): Markup => html`
  <button type="button" class="button" data-act="service">${glyph("clock")}${state.register.shift?.open ? settings.words.shiftClose : settings.words.shiftOpen}</button>
`

/** How the service goes, beside the tables. */
export const serviceRail = (till: Till): Markup => {
  const { features, tables, words } = till.settings
  // Figures missing from the summary show as zero.
  const { occupied = 0, covers = 0, avgTicket = 0, serviceRevenue = 0, salesCount = 0 } = till.state.register.summary
  // Where covers are not counted, the average ticket takes their place, so the number of figures
  // stays at four.
  return html`
    <aside class="rail" aria-label="Vue du service">
      <header><h2>Vue du service</h2><p><i class="cd"></i>Mise à jour en temps réel</p></header>
      <div class="figures">
        ${figure("Tables actives", `${occupied}/${tables.length}`)}
        ${features.covers ? figure("Couverts", covers) : figure("Ticket moyen", eur(avgTicket))}
        ${figure("CA service", eur(serviceRevenue), true)}${figure("Tickets réglés", salesCount)}
      </div>
      <h3>${words.pending}</h3>
      <div class="rail-list" data-key="open-tickets">${openTicketRows(till)}</div>
      <footer>${newSaleButton(till)}${serviceButton(till)}</footer>
    </aside>
  `
}
