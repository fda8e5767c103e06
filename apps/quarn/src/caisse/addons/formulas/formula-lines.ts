import { html, type Markup } from "../../markup/html.ts"
import type { Category, Formula } from "../../records/catalogue.ts"
import type { FormulaMark, Line, Ticket } from "../../records/ticket.ts"
import { eur } from "../../rules/money.ts"
import {
  exactCents,
  isByDish,
  type Menu,
  type Pick,
  type Picks,
  pickedDishes,
  splitFormulaPrice,
} from "./formula-price.ts"

const MOST = 99

const markOf = (formula: Formula, group: string, { step, sup }: Pick): FormulaMark => ({
  id: formula.id,
  g: group,
  n: formula.name,
  s: step.id,
  sn: step.name,
  p: formula.price,
  ...(sup ? { sup } : {}),
})

interface NewFormula {
  readonly formula: Formula
  readonly picks: Picks
  readonly qty: number
  /** Shared by its lines, which change together. */
  readonly group: string
  readonly newLineId: () => string
}

/** The lines of a chosen formula; its price is shared out over its dishes. */
export const formulaLines = (
  menu: Menu,
  categories: ReadonlyMap<string, Category>,
  { formula, picks, qty, group, newLineId }: NewFormula,
): ReadonlyArray<Line> => {
  const dishes = pickedDishes(menu, formula, picks)
  const prices = dishes.map(({ item }) => exactCents(item.price))
  const shares = isByDish(formula) ? prices : splitFormulaPrice(exactCents(formula.price), prices)
  return dishes.map((dish, at) => {
    const category = categories.get(dish.item.catId)
    const extra = isByDish(formula) ? 0 : exactCents(dish.sup)
    return {
      lineId: newLineId(),
      itemId: dish.item.id,
      name: dish.item.name,
      qty,
      unit: ((shares[at] ?? 0) + extra) / 100,
      vat: category?.vat ?? 0.1,
      course: category?.course ?? "main",
      mods: [],
      note: "",
      seat: 0,
      sent: false,
      sentAt: null,
      hold: false,
      fm: markOf(formula, group, dish),
    }
  })
}

/** Changes how many of a formula are on the ticket; at none it leaves as a whole. */
export const changeFormulaQuantity = (ticket: Ticket, { fm, qty }: Line, change: number): void => {
  const next = Math.min(MOST, qty + change)
  const isOfGroup = (line: Line) => line.fm?.g === fm?.g
  if (next <= 0) ticket.lines = ticket.lines.filter((line) => !isOfGroup(line))
  else for (const line of ticket.lines.filter(isOfGroup)) line.qty = next
}

const isHappyHour = ({ list }: Line): boolean => list?.startsWith("hh_") === true

/** What waited for the register while the page was loaded anew has only the ids of a formula and its step. */
const formulaNote = ({ id, s, sup, ...mark }: FormulaMark, formulas: ReadonlyArray<Formula>): Markup => {
  const formula = formulas.find((one) => one.id === id)
  const { n = formula?.name, p = formula?.price, sn = formula?.steps?.find((step) => step.id === s)?.name } = mark
  return html`<span class="tk-detail">${n} ${eur(p)} · ${sn}${sup ? ` (+${eur(sup)})` : null}</span>`
}

/** What a line of a formula, or of the happy hour, says under its name. */
export const lineNote = (line: Line, formulas: ReadonlyArray<Formula>, pricedElsewhere: boolean): Markup | null => {
  const { fm, base } = line
  if (fm !== undefined) return formulaNote(fm, formulas)
  if (pricedElsewhere || !isHappyHour(line) || typeof base !== "number") return null
  return html`<span class="tk-detail"><span class="struck">${eur(base)}</span> ${line.listName || "Happy hour"}</span>`
}

const assign = <Name extends "fm" | "base" | "list" | "listName">(line: Line, name: Name, value: Line[Name]): void => {
  if (value === undefined) delete line[name]
  else line[name] = value
}

/** Whether the register's prices changed the line. */
const takeLine = (line: Line, saved: Line): boolean => {
  const concerns = line.fm || saved.fm || isHappyHour(line) || isHappyHour(saved)
  if (line.custom || line.ext || !concerns) return false
  const changed = exactCents(line.unit) !== exactCents(saved.unit)
  line.unit = saved.unit
  if (saved.fm) assign(line, "fm", { ...line.fm, ...saved.fm })
  if (isHappyHour(line) || isHappyHour(saved)) {
    assign(line, "base", saved.base)
    assign(line, "list", saved.list)
    assign(line, "listName", saved.list ? saved.listName : undefined)
  }
  return changed
}

/** The register may split a line in two: "ln_1" keeps a part, "ln_1-n" is the other. */
const takeSplit = (ticket: Ticket, saved: Ticket, part: Line): boolean => {
  const originId = /^(.*)-n$/.exec(part.lineId)?.[1]
  const origin = ticket.lines.find(({ lineId }) => lineId === originId)
  const savedOrigin = saved.lines.find(({ lineId }) => lineId === originId)
  if (origin === undefined || savedOrigin === undefined) return false
  const known = ticket.lines.find(({ lineId }) => lineId === part.lineId)
  const changed = origin.qty !== savedOrigin.qty || known?.qty !== part.qty
  origin.qty = savedOrigin.qty
  if (known === undefined) ticket.lines.push(structuredClone(part))
  else known.qty = part.qty
  return changed
}

/** Takes the register's prices of formulas and happy hours back onto the ticket. */
export const takeRegisterPrices = (ticket: Ticket, saved: Ticket): boolean => {
  const priced = ticket.lines.map((line) => {
    const own = saved.lines.find(({ lineId }) => lineId === line.lineId)
    return own !== undefined && takeLine(line, own)
  })
  return [...priced, ...saved.lines.map((part) => takeSplit(ticket, saved, part))].includes(true)
}
