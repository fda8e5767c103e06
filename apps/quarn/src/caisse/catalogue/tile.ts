/*
 * Draws one item of the grid as a button. A shop's tile and a menu's tile are prepared by separate
 * functions that fill the same `Tile`, and `productTile` turns either into markup without knowing
 * which it was. Prices, markdowns, stock and brands come from the neighbouring modules; here they
 * are only put into words.
 */
import { html, type Markup, type Piece, row } from "../markup/html.ts"
import type { Item } from "../records/catalogue.ts"
import { eur } from "../rules/money.ts"
import { counted } from "../rules/text.ts"
import type { Till } from "../till.ts"
import { bestMarkdown, priceOf } from "./markdown.ts"
import { brandOf } from "./shown-items.ts"
import { isSoldOut, reservedOf, stockBadge, stockOnTile } from "./stock.ts"
import { variantSummary } from "./variant-axes.ts"

/**
 * `spoken` goes into the button's label, so it has to carry whatever a listener needs of the price
 * and the tags. `before` is the price that is struck through, and is empty without a markdown.
 */
interface Tile {
  readonly spoken: string
  readonly tags: Piece
  readonly price: string
  readonly before?: string | null
  readonly brand?: string
  readonly under?: string | undefined
  readonly soldOut: boolean
  readonly onSale?: boolean
}

/**
 * The item's own picture goes first, then the first one among its variants. If that address failed
 * to load, no other is tried and the icon stays alone.
 */
export const pictureOf = ({ state }: Till, { image, variants = [] }: Item): string | undefined => {
  const address = image || variants.find((variant) => variant.image)?.image
  return address && !state.brokenPictures.has(address) ? address : undefined
}

const dearest = (prices: ReadonlyArray<number>): number => Math.max(...prices)

/** The lowest of several prices, said to be that. */
const fromPrice = (prices: ReadonlyArray<number>, others = false): string => {
  // 60 and 65 give "dès 60,00 €", a single 49 gives "49,00 €". `others` says that further prices
  // were left out of the list, so "dès" is needed even if those left are equal.
  const lowest = Math.min(...prices)
  return others || lowest !== dearest(prices) ? `dès ${eur(lowest)}` : eur(lowest)
}

const pricesOf = (item: Item): ReadonlyArray<number> =>
  item.variants?.length ? item.variants.map((variant) => priceOf(item, variant)) : [item.price]

/**
 * The result is put straight behind "tag" in the class, hence the leading space. Other tags are
 * shown as text without a class of their own.
 */
const tagClass = (tag: string): string =>
  tag === "signature" || tag === "épicé" ? ` ${tag === "épicé" ? "spicy" : tag}` : ""

const tileOfMenu = (till: Till, item: Item): Tile => {
  const stock = stockOnTile(till, item)
  const variants = item.variants?.length ?? 0
  const price = fromPrice(pricesOf(item))
  return {
    spoken: price,
    price,
    tags: [
      ...(item.tags ?? []).map((tag) => html`<span class="tag${tagClass(tag)}">${tag}</span>`),
      item.mods?.length ? html`<span class="tag">options</span>` : null,
      variants > 0 ? html`<span class="tag">${variants} ${till.settings.words.variant}</span>` : null,
      stockBadge(stock),
    ],
    under: item.desc,
    soldOut: isSoldOut(stock),
  }
}

/**
 * Told by the beginning of either id alone, so ids of other articles mustn't begin like this.
 */
const isTicketing = ({ id, catId }: Item): boolean => id.startsWith("tki_") || catId.startsWith("cat_billets_")

const ticketingPrice = (item: Item): string => {
  const prices = pricesOf(item)
  // Free variants don't set the lowest price: 0 and 12 give "dès 12,00 €", and "Gratuit" appears
  // only when nothing has to be paid for.
  const paid = prices.filter((price) => price > 0)
  return paid.length === 0 ? "Gratuit" : fromPrice(paid, paid.length < prices.length)
}

const underInShop = (till: Till, item: Item): string | undefined => {
  const variants = item.variants?.length ?? 0
  if (variants === 0) return item.sku ? `Réf. ${item.sku}` : item.desc
  return isTicketing(item) ? counted(variants, "tarif") : variantSummary(item, till.settings.words.variant)
}

const tileOfShop = (till: Till, item: Item): Tile => {
  const stock = stockOnTile(till, item)
  const aside = reservedOf(till, item)
  const markdown = bestMarkdown(item, till.settings.pricing)
  const full = isTicketing(item) && item.variants?.length ? ticketingPrice(item) : fromPrice(pricesOf(item))
  // The markdown's price replaces the full one altogether, with "dès" when another variant stays
  // dearer.
  const price = markdown === null ? full : `${markdown.varies ? "dès " : ""}${eur(markdown.net)}`
  const before = markdown && eur(markdown.base)
  // Parts that don't apply are `null` or `false` and drop out below, leaving for instance "13,99
  // €, au lieu de 19,99 €, Soldes, 3 en stock".
  const spoken = [
    price,
    markdown && `au lieu de ${before}`,
    markdown?.name,
    stock !== null && (isSoldOut(stock) ? "épuisé" : `${stock} en stock`),
  ]
  return {
    spoken: spoken.filter(Boolean).join(", "),
    price,
    before,
    tags: [
      markdown && html`<span class="tag sale" title="${markdown.name}">-${markdown.pct} %</span>`,
      stockBadge(stock),
      stock !== null && aside > 0 && html`<span class="stock">${aside} de côté</span>`,
    ],
    brand: brandOf(item),
    under: underInShop(till, item),
    soldOut: isSoldOut(stock),
    onSale: markdown !== null,
  }
}

/**
 * The icon is drawn even when there is a picture, so the place isn't empty while that loads. The
 * empty `alt` keeps the picture silent, as the button's label already names the item.
 */
const picture = (address: string | undefined, icon: Markup): Markup => html`
  <span class="prod-picture">
    ${icon}
    ${address ? html`<img class="bq-img" src="${address}" alt="" loading="lazy">` : null}
  </span>
`

/** One item of the grid. A sold-out one can still be sold: the count may be wrong. */
export const productTile = (till: Till, item: Item, pictures: boolean): Markup => {
  const tile = till.settings.retail ? tileOfShop(till, item) : tileOfMenu(till, item)
  const icon = html`<span class="prod-icon" aria-hidden="true">${till.settings.categoryOf.get(item.catId)?.icon || "•"}</span>`
  // Being sold out only changes the look; the button isn't disabled.
  const states = [pictures && "pictured", tile.soldOut && "sold-out", tile.onSale && "on-sale"].filter(Boolean)
  // `data-act` names the verb and its argument: a tap on "prod:shirt" ends in the catalogue's
  // `prod` verb with "shirt".
  const drawn = html`
    <button type="button" class="prod ${states.join(" ")}" data-key="${item.id}" data-act="prod:${item.id}"
      aria-label="Ajouter ${item.name}, ${tile.spoken}">
      ${pictures ? picture(pictureOf(till, item), icon) : icon}
      <span class="prod-tags">${tile.tags}</span>
      ${tile.brand ? html`<span class="prod-brand">${tile.brand}</span>` : null}
      <span class="prod-name">${item.name}</span>
      ${tile.under ? html`<span class="prod-under">${tile.under}</span>` : null}
      <span class="prod-price">
        ${tile.price}${tile.before ? html` <span class="struck">${tile.before}</span>` : null}
      </span>
    </button>
  `
  return row(item.id, drawn)
}
