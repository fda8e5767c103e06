/*
 * Works out which price list lowers an item's price most on a given day, and by how much. Lists
 * that run that day and cover the item each offer a net price, the lowest offer wins, and the caps
 * then limit what it may take off. The sums are done in cents and handed out in the currency's
 * main unit. `computeMarkdown` answers for one variant, and `bestMarkdown` compares the variants
 * for a tile.
 */
import type { PriceCap, PriceList, PricingSettings } from "../records/boot.ts"
import type { Item, Variant } from "../records/catalogue.ts"
import type { Line } from "../records/ticket.ts"
import { centsOf } from "../rules/money.ts"

/**
 * `base` and `net` are the prices before and after, and `net` is always the lower. `pct` is what
 * really came off after the caps, in whole percent, not the figure of the list.
 */
export interface Markdown {
  readonly base: number
  readonly net: number
  readonly pct: number
  readonly name: string
}

/** What stock, reservations and special prices of an item or one of its variants are filed under. */
export const variantKey = (item: Item, variant?: Variant | null): string =>
  variant ? `${item.id}~${variant.id}` : item.id

/**
 * A variant's price of 0 counts as its price; only a missing one falls back to the item's.
 */
export const priceOf = (item: Item, variant?: Variant | null): number => variant?.price ?? item.price

/** The device's date, as "2026-12-24". */
export const todayLocal = (now: Date = new Date()): string =>
  [now.getFullYear(), now.getMonth() + 1, now.getDate()].map((part) => String(part).padStart(2, "0")).join("-")

const plain = (text: unknown): string =>
  String(text ?? "")
    .trim()
    .toLowerCase()

/**
 * Without wanted texts everything passes. With some, an item that has no value itself never does.
 */
const includesPlain = (wanted: ReadonlyArray<string> | undefined, value: unknown): boolean =>
  !wanted?.length || (plain(value) !== "" && wanted.some((text) => plain(text) === plain(value)))

const hasAny = (list: ReadonlyArray<string> | undefined, ids: ReadonlyArray<string>): boolean =>
  ids.some((id) => list?.includes(id))

const coversByScope = ({ scope }: PriceList, item: Item, ids: ReadonlyArray<string>): boolean => {
  // A list without a scope covers the whole catalogue, unlike one whose scope is there but names
  // nothing.
  if (scope === undefined || scope === null || scope.all) return true
  const { brands, seasons, units, catIds, tag } = scope
  // Brand and season are conditions that must both hold. Units, categories and tag are
  // alternatives of which one is enough, and when none of these three is given, brand and season
  // decide alone.
  if (!includesPlain(brands, item.brand) || !includesPlain(seasons, item.season)) return false
  if (!units && !catIds && !tag) return Boolean(brands?.length || seasons?.length)
  return (
    hasAny(units, ids) ||
    Boolean(catIds?.includes(item.catId)) ||
    Boolean(tag && item.tags?.some((own) => plain(own) === plain(tag)))
  )
}

/**
 * The ids come with the variant's key first, so its own special price goes before the item's.
 */
const specialPrice = ({ prices }: PriceList, ids: ReadonlyArray<string>): number | undefined =>
  ids.map((id) => prices?.[id]).find((price) => typeof price === "number")

/** Hundredths of a percent, so that 12.345 % stays what people agreed on. */
const shareOf = (cents: number, percent: unknown, round: (cents: number) => number): number => {
  // Kept between 0 and 100 %, and anything that isn't a number counts as 0. Markdowns are rounded
  // to the nearest cent but caps downwards, so a cap never lets go of more than its percentage.
  const hundredths = Math.round(Math.min(100, Math.max(0, Number(percent) || 0)) * 100)
  return round(Number(((cents * hundredths) / 10_000).toPrecision(12)))
}

/** The price in cents under a list, or nothing when the list has none for the item. */
const priceUnder = (list: PriceList, item: Item, ids: ReadonlyArray<string>, price: number): number | undefined => {
  if (list.mode !== "fixed") {
    return coversByScope(list, item, ids) ? price - shareOf(price, list.pct, Math.round) : undefined
  }
  // A list of fixed prices ignores its scope: being named in `prices` is what counts. A negative
  // price leaves the item at its usual one, and so does a dearer one.
  const special = specialPrice(list, ids)
  if (special === undefined) return undefined
  return special < 0 ? price : Math.min(price, centsOf(special))
}

/**
 * Days are compared as text, which works because year, month and day stand in that order with
 * leading zeros. The first and the last day both belong to the list.
 */
const runsOn = (list: PriceList, day: string): boolean =>
  list.auto === true && !list.needsClient && !list.win && (list.from ?? "") <= day && (!list.to || day <= list.to)

/** The most that the caps let an item lose, in cents. */
const allowance = (caps: ReadonlyArray<PriceCap>, item: Item, ids: ReadonlyArray<string>, price: number): number =>
  caps
    .filter(({ except }) => !hasAny(except, ids))
    .filter(({ catIds, units }) => catIds?.includes(item.catId) || hasAny(units, ids))
    .reduce((allowed, { maxPct }) => Math.min(allowed, shareOf(price, maxPct, Math.floor)), price)

/** What a price list takes off an item on a day. */
export const computeMarkdown = (
  item: Item | undefined,
  variant: Variant | null | undefined,
  pricing: PricingSettings | null,
  day: string,
): Markdown | null => {
  const price = item === undefined ? 0 : centsOf(priceOf(item, variant))
  if (item === undefined || price <= 0 || !pricing?.lists?.length) return null
  // Both ids go along, so a list or a cap that names the item holds for its variants too.
  const ids = variant ? [variantKey(item, variant), item.id] : [item.id]
  const offers = pricing.lists
    .filter((list) => runsOn(list, day))
    .flatMap((list) => {
      const net = priceUnder(list, item, ids, price)
      return net === undefined ? [] : [{ net, name: list.name ?? "" }]
    })
  const [first, ...others] = offers
  if (first === undefined) return null
  // Only a strictly lower price takes over, so at equal prices the earlier list gives its name.
  const best = others.reduce((lowest, offer) => (offer.net < lowest.net ? offer : lowest), first)
  // The caps come after the choice of the list. Without a matching cap the allowance is the full
  // price, and the markdown goes through untouched.
  const net = Math.max(best.net, price - allowance(pricing.caps ?? [], item, ids, price))
  if (net >= price) return null
  return { base: price / 100, net: net / 100, pct: Math.round(((price - net) * 100) / price), name: best.name }
}

/** The markdown to advertise for an item: that of its cheapest variant. `varies`: another variant costs more. */
export const bestMarkdown = (
  item: Item,
  pricing: PricingSettings | null,
  day: string = todayLocal(),
): (Markdown & { readonly varies: boolean }) | null => {
  if (pricing === null) return null
  const variants: ReadonlyArray<Variant | null> = item.variants?.length ? item.variants : [null]
  const offers = variants.map((variant) => {
    const markdown = computeMarkdown(item, variant, pricing, day)
    // A variant without a markdown takes part with its usual price, as it may still be the
    // cheapest.
    return { markdown, net: markdown?.net ?? priceOf(item, variant) }
  })
  const lowest = Math.min(...offers.map(({ net }) => net))
  // Of several variants at the lowest price the first decides, and if it has no markdown, nothing
  // is advertised.
  const markdown = offers.find(({ net }) => net === lowest)?.markdown ?? null
  return markdown && { ...markdown, varies: offers.some(({ net }) => net > lowest) }
}

/** The price before the markdown of a line; 0 when it has none. */
export const initialPriceOf = ({ base, unit }: Pick<Line, "base" | "unit">): number =>
  Number.isFinite(base) && Number.isFinite(unit) && centsOf(base) > centsOf(unit) ? Number(base) : 0
