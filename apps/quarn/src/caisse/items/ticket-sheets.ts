/*
 * Draws the discount and rename sheets of the current ticket, and holds the verbs that open the
 * one and save the other. Both sheets draw nothing when there is no ticket. The discount sheet
 * reads the ticket's discount to show what applies now.
 */
import { html, type Markup, NOTHING } from "../markup/html.ts"
import { sheetShell } from "../markup/sheet-shell.ts"
import { eur, ticketSubtotal } from "../rules/money.ts"
import { changed } from "../ticket/lines.ts"
import type { Till } from "../till.ts"
import { choices, group, textInput } from "./fields.ts"

const PERCENTAGES = [5, 10, 15, 20]

export const discountSheet = ({ state }: Till): Markup => {
  const { ticket } = state
  if (ticket === null) return NOTHING
  const { discount } = ticket
  // A fixed amount of 10 must not light the 10% button, hence the check of the type. A percentage
  // outside the list lights none.
  const on = (percent: number) => discount?.type === "pct" && discount.value === percent
  return sheetShell({
    title: "Remise",
    subtitle: `sur le sous-total ${eur(ticketSubtotal(ticket))}`,
    body: html`
      ${group(
        "Pourcentage",
        choices(PERCENTAGES.map((percent) => ({ act: `disc:pct:${percent}`, on: on(percent), label: `−${percent}%` }))),
      )}
      ${group("Montant fixe (€)", textInput("disc-amt", { placeholder: "0,00", mode: "decimal" }))}
    `,
    footer: html`
      ${discount ? html`<button type="button" class="button danger" data-act="disc:clear">Retirer la remise</button>` : null}
      <button type="button" class="button primary" data-act="disc:amt">Appliquer le montant</button>
    `,
  })
}

export const openDiscount = (till: Till): void => {
  // The permission is asked before the sheet opens, so a refusal leaves whatever sheet is open in
  // place.
  if (till.can("discount")) till.open({ kind: "discount" })
  else till.toast("Remise : rôle insuffisant", "error")
}

export const renameSheet = ({ state }: Till): Markup =>
  state.ticket === null
    ? NOTHING
    : sheetShell({
        title: "Renommer",
        subtitle: state.ticket.label,
        body: textInput("rename-input", { value: state.ticket.label, placeholder: "Nom du ticket" }),
        footer: html`<button type="button" class="button primary" data-act="rename-save">Enregistrer</button>`,
      })

export const renameTicket = (till: Till): void => {
  const name = (till.field("rename-input") ?? "").trim()
  // A blank name keeps the old label, and a longer one is cut to 40 characters. The sheet closes
  // in either case.
  if (till.state.ticket !== null && name !== "") till.state.ticket.label = name.slice(0, 40)
  till.state.sheet = null
  changed(till)
}
