/*
 * Tells how many of an item may be sold and how a tile says so. A count comes from an add-on or
 * from the till's stock, what is put aside for customers is taken off, and a tile adds up the
 * variants. `null` passes through each step as "not counted", which is never the same as 0.
 */
import { html, type Markup } from "../markup/html.ts"
import type { Item, Variant } from "../records/catalogue.ts"
import type { Till } from "../till.ts"
import { variantKey } from "./markdown.ts"

/** `null`: the shop doesn't count it. */
export type Stock = number | null

const rawStock = ({ addOns, state }: Till, item: Item, variant: Variant | null): Stock => {
  const told = addOns.first("stockOf", item, variant)
  if (typeof told === "number") return told
  // An item with variants has no count of its own, so without a chosen variant the answer is
  // `null`.
  const key = variant === null && item.variants?.length ? undefined : (variant ?? item).ext
  const counted = key === undefined ? undefined : state.stock?.[key]
  return typeof counted === "number" ? counted : null
}

/** How much is put aside for customers. */
export const reservedOf = ({ settings }: Till, item: Item, variant: Variant | null = null): number => {
  const reserved = settings.retail ? settings.boot.reserved : undefined
  if (!reserved) return 0
  const keys =
    variant === null && item.variants?.length
      ? item.variants.map((one) => variantKey(item, one))
      : [variantKey(item, variant)]
  return keys.reduce((sum, key) => sum + Math.max(0, Number(reserved[key]) || 0), 0)
}

/** What may be sold now: the stock without what is put aside. */
export const availableStock = (till: Till, item: Item, variant: Variant | null = null): Stock => {
  const raw = rawStock(till, item, variant)
  // This may fall below zero, as with 1 in stock and 2 put aside, and then counts as sold out.
  return raw === null ? null : raw - reservedOf(till, item, variant)
}

/** The stock of an item as a tile shows it: that of its variants together. */
export const stockOnTile = (till: Till, item: Item): Stock => {
  if (!item.variants?.length || (!till.state.stock && !till.addOns.any)) return availableStock(till, item)
  const counts = item.variants.map((variant) => availableStock(till, item, variant)).filter((count) => count !== null)
  // A variant below zero counts as 0, so that it doesn't eat up the others: -1 and 3 make 3.
  return counts.length === 0 ? null : counts.reduce((sum, count) => sum + Math.max(0, count), 0)
}

export const isSoldOut = (stock: Stock): boolean => stock !== null && stock <= 0

export const stockBadge = (stock: Stock): Markup | null => {
  if (stock === null) return null
  const state = isSoldOut(stock) ? " none" : stock <= 2 ? " low" : ""
  return html`<span class="stock${state}">${isSoldOut(stock) ? "Épuisé" : `${stock} en stock`}</span>`
}
