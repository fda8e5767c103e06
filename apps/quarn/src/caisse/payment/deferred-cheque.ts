/*
 * Takes a cheque that is to be cashed on a later day. Opening the sheet needs a connection, the
 * consent of the add-ons and something left to pay; the part due then fills in the amount. On
 * confirmation the fields are copied into the sheet and checked: a problem is shown in the sheet,
 * otherwise the cheque joins the other payments through addPayment. The due day is picked from the
 * shop's cheque days, or freely when it has set none.
 */
import { todayLocal } from "../catalogue/markdown.ts"
import { html, type Markup } from "../markup/html.ts"
import { sheetShell } from "../markup/sheet-shell.ts"
import type { SheetOf } from "../records/sheets.ts"
import { randomCharacters } from "../rules/identifiers.ts"
import { eur, r2 } from "../rules/money.ts"
import { typedAmount } from "../rules/typed-amount.ts"
import { openSheetOf, type Till } from "../till.ts"
import { remainingDue } from "./amounts.ts"
import { addPayment, beforePayment, partOrNotice } from "./collecting.ts"

type ChequeSheet = SheetOf<"chqd">

const MONTHS = [
  ...["janvier", "février", "mars", "avril", "mai", "juin"],
  ...["juillet", "août", "septembre", "octobre", "novembre", "décembre"],
]
/**
 * Enough even for a single cheque day, which needs 8 dates; 18 is the most ever offered.
 */
const MONTHS_AHEAD = 40

/** "1er mars 2027" */
export const chequeDayLabel = (date: string): string => {
  // Number drops the leading zero, so "2027-03-05" reads "5 mars 2027".
  const [year = "", month, day] = date.split("-")
  return `${Number(day) === 1 ? "1er" : Number(day)} ${MONTHS[Number(month) - 1]} ${year}`
}

/**
 * The month counts from 0 and may run past 11, as Date carries it into the next year: month 13 of
 * 2026 is February 2027.
 */
const dateOf = (year: number, month: number, day: number): string => {
  // Day 0 of the next month is the last day of this one. Without this limit, day 31 in February
  // would spill over into March.
  const lastDay = new Date(year, month + 1, 0).getDate()
  return todayLocal(new Date(year, month, Math.min(day, lastDay)))
}

/** The next days on which the shop cashes cheques; none when every day will do. */
export const chequeDueDates = (chequeDays: ReadonlyArray<unknown> | undefined, today: string): Array<string> => {
  // The setting has no known type: "15" becomes 15, while fractions, text and days outside 1 to 31
  // are dropped.
  const days = (chequeDays ?? []).map(Number).filter((day) => Number.isInteger(day) && day >= 1 && day <= 31)
  // Four dates for each cheque day, but at least 8 and at most 18: one day gives 8, three give 12,
  // five give 18.
  const count = Math.min(18, Math.max(8, days.length * 4))
  const [year = 0, month = 1] = today.split("-").map(Number)
  const dates = Array.from({ length: MONTHS_AHEAD }, (_, ahead) =>
    days.map((day) => dateOf(year, month - 1 + ahead, day)),
  )
  // Dates written year first compare correctly as text. The set is needed because days 30 and 31
  // both become 28 February in a common year.
  return [...new Set(dates.flat().filter((date) => date >= today))].slice(0, days.length === 0 ? 0 : count)
}

const dueField = (till: Till, { due }: ChequeSheet): Markup => {
  const today = todayLocal()
  const dates = chequeDueDates(till.settings.boot.ext?.tillopt?.chequeDays, today)
  if (dates.length === 0) return html`<input class="field" id="chqd-due" type="date" min="${today}" value="${due}">`
  const option = (value: string, label: string) =>
    html`<option value="${value}"${value === due ? html` selected` : null}>${label}</option>`
  return html`
    <select class="field" id="chqd-due">
      ${option("", "Choisir le jour")}${dates.map((date) => option(date, chequeDayLabel(date)))}
    </select>
  `
}

const field = (label: string, input: Markup): Markup => html`<label><h3>${label}</h3>${input}</label>`

export const deferredChequeSheet = (till: Till, sheet: ChequeSheet): Markup => {
  const { client } = till.state
  // The ids are a contract with addDeferredCheque, which reads each field back as "chqd-" and the
  // name of the sheet's property.
  const text = (id: string, value: string, mode: string, placeholder = "") => html`
    <input class="field" id="${id}" autocomplete="off" inputmode="${mode}" value="${value}" placeholder="${placeholder}">
  `
  return sheetShell({
    title: "Chèque différé",
    subtitle: "Le chèque sera encaissé plus tard",
    body: html`
      ${sheet.err ? html`<p class="note danger" role="alert">${sheet.err}</p>` : null}
      ${field("Date d'encaissement", dueField(till, sheet))}
      ${field("Nom et prénom sur le chèque", text("chqd-drawer", sheet.drawer, "text", "Prénom Nom"))}
      ${field("Numéro du chèque", text("chqd-number", sheet.number, "numeric", "1234567"))}
      ${field("Montant", text("chqd-amount", sheet.amount, "decimal"))}
      <p class="note">
        Le chèque apparaîtra dans « Chèques différés » à la date choisie${client ? `, et sur la fiche de ${client.name}` : null}.
      </p>
    `,
    footer: html`
      <button type="button" class="button" data-act="sheet:close">Annuler</button>
      <button type="button" class="button primary" data-act="chqd-ok">Ajouter le chèque</button>
    `,
  })
}

export const openDeferredCheque = async (till: Till): Promise<void> => {
  const { ticket, pay, client } = till.state
  if (ticket === null || pay === null) return
  if (!till.register.online()) {
    till.toast("Chèque différé indisponible hors ligne", "error")
    return
  }
  if (!(await beforePayment(till, "tender"))) return
  // Worked out after the add-ons have answered, so payments that came in during the wait are
  // counted.
  const part = partOrNotice(till)
  if (part <= 0) return
  // Two decimals and a comma, as the user would type it: 12.5 becomes "12,50".
  const amount = part.toFixed(2).replace(".", ",")
  till.open({ kind: "chqd", amount, max: part, due: "", drawer: client?.name ?? "", number: "", err: "" })
  till.focusSoon("chqd-due")
}

/**
 * Answers the first problem found, in the order of the fields, or an empty text when the cheque
 * can be added.
 */
const problemOf = (till: Till, { due, drawer, number, amount }: ChequeSheet): string => {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(due)) return "Choisissez la date d'encaissement."
  if (drawer.trim() === "") return "Indiquez le nom et le prénom inscrits sur le chèque."
  if (number.trim() === "") return "Indiquez le numéro du chèque."
  if (r2(typedAmount(amount)) <= 0) return "Indiquez le montant du chèque."
  // Asked anew instead of using the sheet's max, since the rest may have shrunk since the sheet
  // was opened. The margin of 0.001 only absorbs floating-point noise: with 20 left, 20.00 passes
  // and 20.01 doesn't.
  const left = remainingDue(till)
  return r2(typedAmount(amount)) > left + 0.001 ? `Le montant dépasse ce qui reste à payer (${eur(left)}).` : ""
}

export const addDeferredCheque = (till: Till): void => {
  const sheet = openSheetOf(till, "chqd")
  const { pay } = till.state
  if (sheet === null || pay === null) return
  // Copied before the check, so that the redraw with an error keeps what was typed. A field that
  // can't be read leaves the former value.
  for (const name of ["due", "drawer", "number", "amount"] as const)
    sheet[name] = till.field(`chqd-${name}`) ?? sheet[name]
  sheet.err = problemOf(till, sheet)
  if (sheet.err !== "") {
    till.render()
    return
  }
  const chq = { due: sheet.due, drawer: sheet.drawer.trim().slice(0, 80), number: sheet.number.trim().slice(0, 30) }
  const ref = `chqd_${randomCharacters(14, till.environment.crypto)}`
  // Closed first, because addPayment redraws the screen.
  till.state.sheet = null
  addPayment(till, { method: "cheque", amount: r2(typedAmount(sheet.amount)), ref, chq })
  // After a part by amount, a shop goes back to collecting all that remains. addPayment has
  // already drawn the old mode, hence the second render.
  if (till.settings.retail && pay.splitMode === "amount") pay.splitMode = "full"
  till.render()
}
