/*
 * Lets staff sell something that isn't in the catalogue, by name, price and VAT rate. The rate is
 * kept in the open sheet, while name and price stay in their fields until the line is added.
 */
import { html, type Markup } from "../markup/html.ts"
import { sheetShell } from "../markup/sheet-shell.ts"
import type { SheetOf } from "../records/sheets.ts"
import { r2 } from "../rules/money.ts"
import { typedAmount } from "../rules/typed-amount.ts"
import { addCustomLine } from "../ticket/lines.ts"
import { openSheetOf, type Till } from "../till.ts"
import { cancelOr, choiceButton, group, textInput } from "./fields.ts"

const RATES = [
  [0.2, "20 %"],
  [0.1, "10 %"],
  [0.055, "5,5 %"],
] as const

/**
 * Compared exactly, so a default rate that isn't in the list marks no button.
 */
const rateChoices = ({ vat }: SheetOf<"custom">): Markup =>
  html`${RATES.map(([rate, label]) => choiceButton({ act: `cust-vat:${rate}`, on: vat === rate, label }))}`

export const freeItemSheet = (_: Till, sheet: SheetOf<"custom">): Markup =>
  sheetShell({
    title: "Article libre",
    subtitle: "Ajouter un article hors menu",
    body: html`
      ${group("Désignation", textInput("cust-name", { placeholder: "ex. Supplément" }))}
      ${group("Prix TTC (€)", textInput("cust-price", { placeholder: "0,00", mode: "decimal" }))}
      ${group("TVA", html`<div class="choices" id="cust-rates">${rateChoices(sheet)}</div>`)}
    `,
    footer: cancelOr("cust-add", "Ajouter"),
  })

export const openFreeItem = (till: Till): void => {
  till.open({ kind: "custom", vat: till.settings.defaultVat })
  till.focusSoon("cust-name")
}

export const chooseRate = (till: Till, rate: string): void => {
  const sheet = openSheetOf(till, "custom")
  if (sheet === null) return
  // The action carries the rate as text: "cust-vat:0.055" becomes 0.055 again and matches its
  // button.
  sheet.vat = Number(rate)
  // Just the rates are redrawn, not the fields with the name and price being typed.
  till.redraw("cust-rates", rateChoices(sheet))
}

export const addFreeItem = (till: Till): void => {
  const sheet = openSheetOf(till, "custom")
  if (sheet === null) return
  const name = (till.field("cust-name") ?? "").trim()
  // Rounded before the check, so the amount tested is the one that is added.
  const price = r2(typedAmount(till.field("cust-price") ?? ""))
  if (name === "" || price <= 0) {
    till.toast("Nom et prix requis", "error")
    return
  }
  // Comes after the fields are read and checked: a refused entry leaves the sheet open.
  till.state.sheet = null
  addCustomLine(till, name, price, sheet.vat)
}
