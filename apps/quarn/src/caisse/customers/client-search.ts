/*
 * Finds a customer for the ticket. Opening the sheet or typing schedules a search through
 * searchSoon, which hands it an isCurrent check; the shop's own customers are drawn first, then
 * those of an add-on are appended. Query, results and loading flag all live on the sheet object,
 * so each wait must be followed by that check before the sheet is written or drawn. Picking a row
 * looks the customer up in those same results and puts them on the ticket.
 */
import { type IsCurrent, searchSoon } from "../input/searches.ts"
import { html, type Markup } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import { sheetShell } from "../markup/sheet-shell.ts"
import type { ClientRecord } from "../records/client.ts"
import type { SheetOf } from "../records/sheets.ts"
import { tierOf } from "../rules/loyalty.ts"
import { counted } from "../rules/text.ts"
import { openSheetOf, type Till } from "../till.ts"
import { clientAvatar, tierTag } from "./client-chip.ts"
import { giveTicketTo } from "./give-ticket-to.ts"
import { sizesText } from "./profile.ts"

/**
 * Wait after a key before a search starts, so that quick typing asks the register once.
 */
const PAUSE_MILLIS = 260
const MOST_FOUND = 40
/**
 * Limit for both sources together: with 40 customers of the shop found, at most 8 from an add-on
 * still fit.
 */
const MOST_WITH_ADD_ONS = 48

type ClientSheet = SheetOf<"client">

const visitText = (lastVisit: string | null | undefined): string => {
  // A missing date becomes an empty string, which parses to an invalid date and so to no text,
  // just like an unreadable one.
  const date = new Date(lastVisit ?? "")
  return Number.isNaN(date.getTime())
    ? ""
    : `vu ${date.toLocaleDateString("fr-FR", { day: "numeric", month: "short" })}`
}

/**
 * Parts that are empty, zero or switched off are filtered out, so no stray separators appear.
 * Points are the exception: with loyalty on, a missing balance reads "0 pts". Sizes may sit in a
 * profile or directly on the record, hence the fallback to the client itself.
 */
const detailsOf = ({ settings }: Till, client: ClientRecord): string =>
  [
    client.phone,
    [client.street, [client.postcode, client.city].filter(Boolean).join(" ")].filter(Boolean).join(", "),
    settings.loyalty.enabled && `${Number(client.points) || 0} pts`,
    client.visits && counted(client.visits, "visite"),
    visitText(client.lastVisit),
    settings.boutique && sizesText(client.profile ?? client),
  ]
    .filter(Boolean)
    .join(" · ")

const clientRow = (till: Till, client: ClientRecord): Markup => {
  // The tier follows lifetime points, not the balance, as it does once the customer is attached.
  const tier = tierOf(till.settings.loyalty, client.lifetimePoints)
  return html`
    <button type="button" class="ink found" data-act="client-pick:${client.id}" data-key="${client.id}">
      ${clientAvatar({ name: client.name, tier })}
      <span class="found-who"><b>${client.name}</b>${tierTag(till, tier)}<small>${detailsOf(till, client)}</small></span>
      ${glyph("plus")}
    </button>
  `
}

/**
 * Loading comes first, so older results are hidden while a search runs. An empty list then means
 * either that nothing was asked, which gives a hint, or that nobody matched, which offers to
 * create the customer.
 */
const clientResults = (till: Till, { loading, results, q }: ClientSheet): Markup => {
  if (loading) return html`<p class="note">Recherche…</p>`
  if (results.length > 0) return html`${results.map((client) => clientRow(till, client))}`
  return q.trim() === ""
    ? html`<p class="note">Tapez un nom, un téléphone ou un e-mail</p>`
    : html`
        <p class="note">Aucun client trouvé.</p>
        <button type="button" class="button primary" data-act="client-new">Créer la fiche</button>
      `
}

/**
 * The field takes its value from sheet.q, so the typed text is back after returning from the new
 * customer form.
 */
export const clientPicker = (till: Till, sheet: ClientSheet): Markup =>
  sheetShell({
    title: "Client fidélité",
    subtitle: "Rattacher un client à l'encaissement",
    body: html`
      <label class="menu-search cut">
        ${glyph("search")}
        <input id="client-q" type="search" autocomplete="off" aria-label="Rechercher un client"
          placeholder="Nom, téléphone ou e-mail…" value="${sheet.q}">
      </label>
      <div id="cl-list" class="found-list" role="status">${clientResults(till, sheet)}</div>
    `,
    footer: html`
      <button type="button" class="button" data-act="client-passage">Client de passage</button>
      <button type="button" class="button primary" data-act="client-new">${glyph("plus")}Nouveau client</button>
    `,
  })

/**
 * Redraws the list alone, leaving the field the user is typing in untouched.
 */
const redrawResults = (till: Till, sheet: ClientSheet): void => {
  till.redraw("cl-list", clientResults(till, sheet))
}

const clientsIn = (reply: object): ReadonlyArray<ClientRecord> => {
  const { clients } = reply as { readonly clients?: unknown }
  // The cut holds even if the register sends more than the limit asked for; a reply without a list
  // counts as nobody found.
  return Array.isArray(clients) ? clients.slice(0, MOST_FOUND) : []
}

/** Customers that an add-on knows come behind the shop's own. */
const addMore = async (till: Till, sheet: ClientSheet, isCurrent: IsCurrent): Promise<void> => {
  try {
    const more: unknown = await till.addOns.first("clientSearch", sheet.q.trim())
    // The user may have typed on while the add-on was working, and its answer must not join the
    // results of a newer query.
    if (!Array.isArray(more) || more.length === 0 || !isCurrent()) return
    sheet.results = [...sheet.results, ...more].slice(0, MOST_WITH_ADD_ONS)
    redrawResults(till, sheet)
  } catch {
    // The shop's own customers are there.
  }
}

const search = async (till: Till, sheet: ClientSheet, isCurrent: IsCurrent): Promise<void> => {
  sheet.loading = true
  redrawResults(till, sheet)
  try {
    const query = `/api/clients?lite=1&limit=${MOST_FOUND}&q=${encodeURIComponent(sheet.q.trim())}`
    const { status, j } = await till.register.ask(query)
    // An error status empties the list, whereas a failed request goes to the catch and leaves the
    // earlier results.
    if (isCurrent()) sheet.results = status < 400 ? clientsIn(j) : []
  } catch {
    // The list keeps what it had, and another key tries again.
  }
  // A search that has been overtaken must not clear the loading flag, which by then belongs to the
  // newer one.
  if (!isCurrent()) return
  sheet.loading = false
  redrawResults(till, sheet)
  await addMore(till, sheet, isCurrent)
}

export const openClientSearch = (till: Till): void => {
  // Loading starts as true so that the first drawing says a search is under way instead of asking
  // for text.
  const sheet: ClientSheet = { kind: "client", q: "", results: [], loading: true, create: null }
  till.open(sheet)
  till.focusSoon("client-q")
  // No pause here: the empty query goes out at once, so the list can offer customers before
  // anything is typed.
  searchSoon(till, sheet, 0, (isCurrent) => search(till, sheet, isCurrent))
}

export const typeClientQuery = (till: Till, { value = "" }: { readonly value?: string }): void => {
  const sheet = openSheetOf(till, "client")
  if (sheet === null) return
  // Stored before the pause, so that opening the new customer form straight after typing already
  // finds the latest text.
  sheet.q = value
  searchSoon(till, sheet, PAUSE_MILLIS, (isCurrent) => search(till, sheet, isCurrent))
}

export const pickClient = (till: Till, id: string): void => {
  // An id that is no longer among the results attaches nobody, but the sheet closes all the same.
  const client = openSheetOf(till, "client")?.results.find((one) => one.id === id)
  if (client !== undefined) giveTicketTo(till, client)
  till.open(null)
}
