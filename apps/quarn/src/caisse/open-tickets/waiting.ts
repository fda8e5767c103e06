/*
 * Shows the tickets on hold, both as a header tab with a badge and as a page with a list to pick
 * from. The tab and the page take their number from the same count, which leaves out the ticket in
 * hand. The list gets that ticket's id as well, to leave it out too.
 */
import { newSaleButton } from "../floor/service-rail.ts"
import { tab } from "../header/header-view.ts"
import { html, type Markup } from "../markup/html.ts"
import type { Till } from "../till.ts"
import { openTicketRows } from "./ticket-rows.ts"

/**
 * With no ticket in hand the compared id is undefined, which equals no key, so every ticket of the
 * register counts. Three tickets with one of them in hand give 2.
 */
const waitingCount = ({ state }: Till): number =>
  Object.keys(state.register.tickets).filter((id) => id !== state.ticket?.id).length

export const waitingTab = (till: Till): Markup => {
  const count = waitingCount(till)
  const badge = count > 0 ? html`<span class="badge" aria-label="${count} en attente">${count}</span>` : null
  return tab(till, "waiting", till.settings.tabs.waiting, "pause", badge)
}

const explanation = (count: number): string => {
  if (count === 0) return "Aucun ticket en attente. Sur un ticket, « Mettre en attente » le range ici."
  const waiting = count > 1 ? "tickets attendent d’être encaissés" : "ticket attend d’être encaissé"
  return `${count} ${waiting}. Touchez-en un pour le reprendre.`
}

/** Sales whose customer comes back. */
export const waitingView = (till: Till): Markup => {
  const count = waitingCount(till)
  return html`
    <section class="home" aria-label="${till.settings.tabs.waiting}">
      <header><div><h2>${till.settings.tabs.waiting}</h2><p class="soft">${explanation(count)}</p></div>${newSaleButton(till)}</header>
      ${count > 0 ? html`<div class="rail-list">${openTicketRows(till, { without: till.state.ticket?.id, deletable: true })}</div>` : null}
    </section>
  `
}
