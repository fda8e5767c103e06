/*
 * Builds the home view for an establishment whose floor feature is off: the day's figures, the
 * open tickets and the buttons for a new sale and the service. It only reads the till's state and
 * settings, and shares its figures and buttons with the service rail.
 */
import { html, type Markup } from "../markup/html.ts"
import { openTicketRows } from "../open-tickets/ticket-rows.ts"
import { eur } from "../rules/money.ts"
import { counted } from "../rules/text.ts"
import type { Till } from "../till.ts"
import { figure, newSaleButton, serviceButton } from "./service-rail.ts"

/** The home of a shop without tables. */
export const counterHome = (till: Till): Markup => {
  const { summary, tickets } = till.state.register
  // Figures that the summary lacks count as zero, so the amounts can still be formatted.
  const { salesCount = 0, serviceRevenue = 0, avgTicket = 0 } = summary
  return html`
    <section class="home" aria-label="${till.settings.tabs.home}">
      <header>
        <div>
          <h2>${till.settings.tabs.home}</h2>
          <p class="soft">${counted(salesCount, "encaissée")} aujourd’hui · ${Object.keys(tickets).length} en attente</p>
        </div>
        ${newSaleButton(till)}
      </header>
      <div class="figures">
        ${figure("Chiffre du jour", eur(serviceRevenue), true)}${figure("Tickets réglés", salesCount)}
        ${figure("Ticket moyen", eur(avgTicket))}
      </div>
      <h3>${till.settings.words.pending}</h3>
      <div class="rail-list">${openTicketRows(till)}</div>
      ${serviceButton(till)}
    </section>
  `
}
