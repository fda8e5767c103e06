/*
 * Draws the sheet from which a service is opened or closed, depending on the shift in the
 * register's state. An open service shows its takings, its payments by method and a button to
 * close it; otherwise there is a form for the starting cash. Nothing is changed here: the buttons
 * name an action in `data-act`, and add-ons can put their own buttons in both forms of the sheet.
 */
import { moduleAccess } from "../back-office/module-access.ts"
import { figure } from "../floor/service-rail.ts"
import { group, textInput } from "../items/fields.ts"
import { html, type Markup } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import { sheetShell } from "../markup/sheet-shell.ts"
import { paymentLabel } from "../payment/labels.ts"
import type { Shift } from "../records/register-state.ts"
import { addressOf } from "../rules/address.ts"
import { eur } from "../rules/money.ts"
import type { Till } from "../till.ts"

const HISTORY = "/app/pos/history"

const salesLink = ({ state }: Till): Markup => {
  const { serviceDate = "" } = state.register
  // A date that isn't in the form 2026-07-01 is left out of the link. The pattern checks the form
  // alone, so 2026-99-99 would pass.
  const day = /^\d{4}-\d{2}-\d{2}$/.test(serviceDate) ? serviceDate : undefined
  return html`<a class="ink service-link" href="${addressOf(HISTORY, { from: "cloture", day })}">Voir les ventes du jour${glyph("next")}</a>`
}

const paymentsByMethod = (till: Till): Markup => {
  // A method stays if it has an amount or a count, so payments that cancel out to 0 are still
  // listed, while an unused method is dropped.
  const taken = (till.state.register.summary.byMethod ?? []).filter(({ amount, count }) => amount || count)
  // Largest first, a missing amount counting as 0: 10.66, 21.34 and 14.50 are shown as 21.34,
  // 14.50 and 10.66. The closing report keeps the register's order instead.
  const sorted = taken.toSorted((one, other) => (other.amount ?? 0) - (one.amount ?? 0))
  return html`
    <h3>Encaissements par moyen de paiement</h3>
    ${sorted.length === 0 ? html`<p class="note">Aucun encaissement pour le moment.</p>` : null}
    ${sorted.map(
      ({ method, amount, count }) => html`
        <div class="pay-row">
          <span class="label">${paymentLabel(till, { method })} ${count ? html`<span class="soft">(${count})</span>` : null}</span>
          <b>${eur(amount)}</b>
        </div>
      `,
    )}
    ${moduleAccess(till, HISTORY) === "hidden" ? null : salesLink(till)}
  `
}

const openedText = ({ openedAt, openedBy = "" }: Shift): string => {
  // A missing time becomes an invalid date, which is shown as no time at all rather than as
  // "Invalid Date". A valid one is shown in the device's time zone.
  const opened = new Date(openedAt ?? "")
  const time = Number.isNaN(opened.getTime())
    ? ""
    : opened.toLocaleTimeString("fr-FR", { hour: "2-digit", minute: "2-digit" })
  return `Ouvert à ${time} · ${openedBy}`
}

/**
 * Hiding the button is for the user's sake; `closeService` checks the same right again when the
 * action runs.
 */
const closeButton = (till: Till): Markup =>
  till.can("closeService")
    ? html`<button type="button" class="button danger" data-act="svc-close">${till.settings.words.shiftClose} (Z)</button>`
    : html`<span class="tk-locked" title="Action réservée à un rôle supérieur">${glyph("lock")}Clôture réservée (rôle insuffisant)</span>`

/**
 * With covers, the third figure is their number; without them it is the number of tickets in the
 * register's state, empty ones included.
 */
const openService = (till: Till, shift: Shift): Markup => {
  const { summary, tickets } = till.state.register
  const { features, words } = till.settings
  const { serviceRevenue, salesCount = 0, covers = 0, avgTicket } = summary
  return sheetShell({
    title: words.shiftOpened,
    subtitle: openedText(shift),
    body: html`
      <div class="figures">
        ${figure("CA encaissé", eur(serviceRevenue), true)}${figure("Tickets", salesCount)}
        ${features.covers ? figure("Couverts ouverts", covers) : figure("En attente", Object.keys(tickets).length)}
        ${figure("Ticket moyen", eur(avgTicket))}
      </div>
      <p class="note">Fond de caisse : ${eur(shift.float)}</p>
      ${paymentsByMethod(till)}
      <div class="sheet-buttons">${till.addOns.markup("serviceActions")}</div>
    `,
    footer: closeButton(till),
  })
}

/**
 * The field starts filled with 150, so opening without typing sends that amount as the starting
 * cash.
 */
const closedService = ({ settings, addOns }: Till): Markup =>
  sheetShell({
    title: settings.words.shiftOpen,
    subtitle: settings.features.floor ? "Démarrer un nouveau service de caisse" : "Démarrer la journée de caisse",
    body: html`
      ${group("Fond de caisse (€)", textInput("svc-float", { value: "150", placeholder: "150,00", mode: "decimal" }))}
      <div class="sheet-buttons">${addOns.markup("serviceActions")}</div>
    `,
    footer: html`<button type="button" class="button primary" data-act="svc-open">${settings.words.shiftOpen}</button>`,
  })

/**
 * No shift and a shift that is no longer open both lead to the opening form.
 */
export const serviceSheet = (till: Till): Markup => {
  const { shift } = till.state.register
  return shift?.open ? openService(till, shift) : closedService(till)
}
