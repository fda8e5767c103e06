/*
 * Adds, finds, steps and removes lines of the till's current ticket, which is changed in place. An
 * added item is first built as a complete line, then either raises the quantity of an unsent line
 * with the same merge key or goes to the end. Adding and stepping finish with changed, which saves
 * and redraws. removeLine does neither, so its caller has to see to that.
 */
import { computeMarkdown, priceOf, todayLocal } from "../catalogue/markdown.ts"
import { availableStock } from "../catalogue/stock.ts"
import type { Item, ModifierOption, Variant } from "../records/catalogue.ts"
import type { Line } from "../records/ticket.ts"
import { r2 } from "../rules/money.ts"
import type { Till } from "../till.ts"
import { persistTicket } from "./save-ticket.ts"

export interface NewLine {
  readonly modifiers?: ReadonlyArray<ModifierOption>
  readonly note?: string
  readonly seat?: number
  readonly variant?: Variant | null
  /** Fields of an add-on, or of a membership. */
  readonly fields?: Readonly<Record<string, unknown>>
  /** The user was asked already whether to sell more than there is. */
  readonly ignoreStock?: boolean
}

export const findLine = ({ state }: Till, lineId: string): Line | undefined =>
  state.ticket?.lines.find((line) => line.lineId === lineId)

export const removeLine = ({ state }: Till, lineId: string): void => {
  // Assigns a new array, so a list of lines read before this call still holds the removed one.
  if (state.ticket !== null) state.ticket.lines = state.ticket.lines.filter((line) => line.lineId !== lineId)
}

/** The ticket changed: the register hears of it in a moment, the screen at once. */
export const changed = (till: Till): void => {
  // persistTicket keeps the ticket at once and delays only the sending, so there is no need to
  // wait for its promise.
  void persistTicket(till)
  till.render()
}

/**
 * Undefined values are dropped because makeLine spreads the result last, where they would wipe out
 * fields already set. null, 0 and empty text stay.
 */
const present = (fields: Readonly<Record<string, unknown>> = {}): Record<string, unknown> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined))

/** Price lists are about the catalogue, and a line with a modifier keeps its full price. */
const markdownOf = (till: Till, item: Item, { variant, modifiers }: NewLine): Pick<Line, "base" | "unit"> | null => {
  const { pricing } = till.settings
  if (pricing === null || modifiers?.length || !till.settings.itemOf.has(item.id)) return null
  const markdown = computeMarkdown(item, variant, pricing, todayLocal())
  return markdown && { base: markdown.base, unit: markdown.net }
}

export const lineName = (item: Item, variant: Variant | null | undefined): string =>
  variant ? `${item.name} · ${variant.name}` : item.name

const makeLine = (till: Till, item: Item, added: NewLine): Line => {
  const { variant, modifiers = [], note = "", seat = 0, fields } = added
  const category = till.settings.categoryOf.get(item.catId)
  const mods = modifiers.map(({ id, name, price }) => ({ id, name, price: r2(price) }))
  // With || an empty sku of the variant falls back to the item's, which ?? wouldn't do.
  const sku = variant?.sku || item.sku
  // The order of the spreads counts. A shirt at 49 with 50 % off first gets unit 49, then
  // markdownOf replaces it with 24.5 and adds the base. Add-on fields come last and win over both.
  return {
    lineId: till.newId("ln"),
    itemId: item.id,
    ...(variant ? { variantId: variant.id } : {}),
    name: lineName(item, variant),
    qty: 1,
    unit: r2(mods.reduce((sum, { price }) => sum + price, priceOf(item, variant))),
    vat: category?.vat ?? till.settings.defaultVat,
    course: category?.course ?? "main",
    mods,
    note,
    seat,
    sent: false,
    sentAt: null,
    hold: false,
    ...markdownOf(till, item, added),
    ...(sku ? { sku } : {}),
    ...present(fields),
  }
}

/** Lines that say the same are one line with a larger quantity. */
const mergeKey = ({ addOns }: Till, line: Line): string => {
  const fields = Object.entries(addOns.fields("lineFields", line))
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([name, value]) => `${name}=${JSON.stringify(value)}`)
  // Sorted, so that the same modifiers chosen in another order give the same key.
  const mods = line.mods.map(({ id }) => id).sort()
  // A pizza with egg and a note gives "pizza||egg|bien cuite|0" if add-ons have no fields for it.
  // The price isn't part of the key: what joins a line takes on that line's unit.
  const key = [line.itemId, line.variantId ?? "", mods.join(","), line.note, line.seat]
  return [...key, ...(fields.length > 0 ? [fields.join("&")] : [])].join("|")
}

const warnOfStock = (till: Till, item: Item, variant: Variant | null, name: string): void => {
  const stock = availableStock(till, item, variant)
  const same = till.state.ticket?.lines.filter(
    (line) => line.itemId === item.id && (line.variantId ?? null) === (variant?.id ?? null),
  )
  const onTicket = (same ?? []).reduce((sum, { qty }) => sum + qty, 0)
  // A stock of null means there is nothing to check. The new line isn't on the ticket yet, hence
  // the + 1: with 3 in stock and 3 on the ticket, 4 is too many and the warning appears. It
  // doesn't stop the sale.
  if (stock === null || onTicket + 1 <= stock) return
  // A stock below zero is shown as 0.
  const left = Math.max(0, stock)
  till.toast(`Stock : ${left} restant${left > 1 ? "s" : ""} pour ${name}`, "error")
}

/** Adds one of an item to the current ticket. */
export const addItemLine = (till: Till, item: Item, added: NewLine = {}): void => {
  const { ticket } = till.state
  if (ticket === null) return
  const line = makeLine(till, item, added)
  if (!added.ignoreStock) warnOfStock(till, item, added.variant ?? null, line.name)
  const key = mergeKey(till, line)
  // A line with ext stays on its own. Sent lines are passed over, as a larger quantity there would
  // be one the kitchen never heard of.
  const same = line.ext ? undefined : ticket.lines.find((other) => !other.sent && mergeKey(till, other) === key)
  if (same === undefined) ticket.lines.push(line)
  else same.qty += 1
  // Set before changed, which renders at once.
  till.state.lineToReveal = (same ?? line).lineId
  changed(till)
}

/** Adds something that the catalogue doesn't have. */
export const addCustomLine = (till: Till, name: string, price: number, vat: number): void => {
  const line: Line = {
    lineId: till.newId("ln"),
    itemId: "custom",
    custom: true,
    name: name || "Article libre",
    qty: 1,
    unit: r2(price),
    vat: vat || till.settings.defaultVat,
    course: "main",
    mods: [],
    note: "",
    seat: 0,
    sent: false,
    sentAt: null,
    hold: false,
  }
  // Nothing is merged here, so two free articles with the same name remain two lines.
  till.state.ticket?.lines.push(line)
  till.state.lineToReveal = line.lineId
  changed(till)
}

export const changeLineQuantity = (till: Till, lineId: string, change: number): void => {
  const line = findLine(till, lineId)
  // An add-on that takes the change handles it alone: quantity, saving and redrawing are then
  // skipped here.
  if (line === undefined || till.addOns.takes("lineQty", line, change)) return
  line.qty += change
  if (line.qty <= 0) removeLine(till, lineId)
  changed(till)
}
