/*
 * Draws the open tickets as rows that can be tapped to take one up again and, where the caller
 * asks for it, to delete it. The tickets come from the register's state, while the customer's name
 * comes from what this till kept when parking. What a row shows depends on the shop's features:
 * tables, covers or plain sales.
 */
import { html, type Markup } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import type { RegisterTicket } from "../records/register-state.ts"
import { elapsedLabel } from "../rules/elapsed.ts"
import { eur } from "../rules/money.ts"
import { counted } from "../rules/text.ts"
import { parkedTickets } from "../ticket/parked-tickets.ts"
import type { Till } from "../till.ts"

interface Options {
  /** A ticket that is left out. */
  readonly without?: string | undefined
  /**
   * Off unless the caller asks for it, so a list shows no delete button by default.
   */
  readonly deletable?: boolean
}

const badge = ({ settings }: Till, { type, tableId, no }: RegisterTicket): string => {
  // A table missing from the settings shows "?", so its ticket can still be opened.
  if (type === "table") return settings.tableOf.get(tableId ?? "")?.label ?? "?"
  return settings.features.floor ? "C" : `#${no ?? ""}`
}

/**
 * Counts pieces, not lines: two shirts and one belt make 3.
 */
const articles = ({ lines }: RegisterTicket): number => lines.reduce((sum, { qty }) => sum + qty, 0)

const isToPay = ({ state }: Till, { tableId }: RegisterTicket): boolean =>
  tableId !== null && state.register.tables[tableId]?.status === "bill"

const row = (till: Till, ticket: RegisterTicket, client: string | undefined, deletable: boolean): Markup => {
  const { id, type, label, covers, no, openedAt, total } = ticket
  const toPay = isToPay(till, ticket)
  const size = till.settings.features.covers ? `${covers} couv.` : counted(articles(ticket), "article")
  // `filter` removes what doesn't apply, so no separator is left over for a missing customer or a
  // table that hasn't asked for the bill.
  const details = [size, elapsedLabel(openedAt), toPay && "à encaisser", client].filter(Boolean).join(" · ")
  // Only read aloud, on the delete button, where the number tells apart sales with the same label.
  const name = `${label}${no ? ` n°${no}` : ""}`
  return html`
    <div class="open-ticket${toPay ? " to-pay" : ""}" data-type="${type}" data-key="${id}">
      <button type="button" class="ink" data-act="jumpticket:${id}">
        <span class="open-badge">${badge(till, ticket)}</span>
        <span class="found-who"><b>${label}</b><small>${details}</small></span>
        <b>${eur(total)}</b>
      </button>
      ${
        deletable
          ? html`<button type="button" class="ink icon-button" data-act="delwaiting:${id}" title="Supprimer ce ticket"
              aria-label="Supprimer le ticket ${name}">${glyph("trash")}</button>`
          : null
      }
    </div>
  `
}

/** The open tickets, the longest open first. */
export const openTicketRows = (till: Till, { without, deletable = false }: Options = {}): Markup => {
  const { register } = till.state
  // `Object.values` makes a new array, so sorting leaves the register's state as it is.
  const tickets = Object.values(register.tickets)
    .filter(({ id }) => id !== without)
    .sort((one, other) => (one.openedAt < other.openedAt ? -1 : 1))
  if (tickets.length === 0) {
    return html`<p class="note soft">${till.settings.features.floor ? "Aucune table ouverte" : "Aucune vente en attente"}</p>`
  }
  // Parked entries matter in retail only; elsewhere the rows carry no customer.
  const parked = till.settings.retail ? parkedTickets(till) : {}
  return html`${tickets.map((ticket) => row(till, ticket, parked[ticket.id]?.c?.name, deletable))}`
}
