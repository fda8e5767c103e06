/*
 * Lays out a shop item's variants so that one press picks one of them. variantMatrix makes a cell
 * function, and layoutOf chooses between a table of two axes, a list along one axis, or nothing.
 * Each layout also reports which variants it placed, and those left over are listed below, so none
 * disappears from the sheet. When the sheet asks about a sold-out variant, a question and three
 * answers are added around the same layout.
 */
import { priceOf } from "../catalogue/markdown.ts"
import { availableStock, isSoldOut, reservedOf } from "../catalogue/stock.ts"
import { attributeOf, type VariantAxis, variantAxes, variantByAxes } from "../catalogue/variant-axes.ts"
import { html, type Markup, type Piece } from "../markup/html.ts"
import { sheetShell } from "../markup/sheet-shell.ts"
import type { Item, Variant } from "../records/catalogue.ts"
import type { SheetOf } from "../records/sheets.ts"
import { addressOf } from "../rules/address.ts"
import { centsOf, eur } from "../rules/money.ts"
import type { Till } from "../till.ts"

/**
 * The label is given in lists, where the button must name its variant; in a table the row and
 * column headings do that.
 */
type Cell = (variant: Variant, label?: string) => Markup

/** Whatever an item has in stock, put aside and at its own price, on one button. */
const cellFor =
  (till: Till, item: Item, asked: string | null | undefined): Cell =>
  (variant, label) => {
    const stock = availableStock(till, item, variant)
    const aside = reservedOf(till, item, variant)
    const price = priceOf(item, variant)
    // Compared in cents, so that tiny differences between decimal numbers don't show a price equal
    // to the item's own.
    const ownPrice = centsOf(price) === centsOf(item.price) ? null : eur(price)
    // A stock of null means there is no count to show. A count of 3 reads "3" in the table and "3
    // en stock" beside a label.
    const counted = stock === null ? null : isSoldOut(stock) ? "Épuisé" : `${stock}${label ? " en stock" : ""}`
    // Spoken in full because a table cell shows little more than a number; absent parts are false
    // or null and are filtered out below.
    const spoken = [
      variant.name,
      stock !== null && (isSoldOut(stock) ? "épuisé" : `${stock} en stock`),
      ownPrice,
      aside > 0 && `${aside} de côté`,
    ]
    return html`
      <button type="button" class="choice${isSoldOut(stock) ? " sold-out" : ""}${variant.id === asked ? " on" : ""}"
        data-act="pickvar:${variant.id}" aria-label="${spoken.filter(Boolean).join(", ")}">
        ${label ? html`<span>${label}</span>` : null}
        ${counted ? html`<small>${counted}</small>` : null}
        ${stock !== null && aside > 0 ? html`<small>${aside} de côté</small>` : null}
        ${ownPrice ? html`<b>${ownPrice}</b>` : null}
      </button>
    `
  }

interface Layout {
  readonly markup: Piece
  readonly placed: ReadonlySet<Variant>
}

const inTwoAxes = (item: Item, rows: VariantAxis, columns: VariantAxis, cell: Cell): Layout => {
  // Filled by cellAt while the markup is being built, so it is complete only after the template
  // below has been evaluated.
  const placed = new Set<Variant>()
  const cellAt = (row: string, column: string): Markup => {
    // One cell holds one variant. If two share a row and a column, the one not returned stays
    // unplaced and appears among the others.
    const variant = variantByAxes(item, [rows, columns], row, column)
    if (variant === undefined) return html`<span class="no-variant" aria-label="Non disponible">–</span>`
    placed.add(variant)
    return cell(variant)
  }
  const markup = html`
    <h3>${columns.name}</h3>
    <div class="variant-table" style="--columns:${columns.values.length}">
      <b>${rows.name}</b>${columns.values.map((value) => html`<b>${value}</b>`)}
      ${rows.values.map((row) => html`<b>${row}</b>${columns.values.map((column) => cellAt(row, column))}`)}
    </div>
  `
  return { markup, placed }
}

const inOneAxis = (item: Item, axis: VariantAxis, others: ReadonlyArray<VariantAxis>, cell: Cell): Layout => {
  // A variant whose value on this axis is empty can't be labelled here, so it is left to the list
  // of others.
  const placed = new Set(item.variants?.filter((variant) => attributeOf(variant, axis.name) !== ""))
  // An axis with a single value offers no choice and is only named in the heading, as in "Taille :
  // Unique".
  const fixed = others.filter(({ values }) => values.length === 1)
  const markup = html`
    <h3>${axis.name}${fixed.map(({ name, values }) => html` <em>${name} : ${values[0]}</em>`)}</h3>
    <div class="choices">${[...placed].map((variant) => cell(variant, attributeOf(variant, axis.name)))}</div>
  `
  return { markup, placed }
}

const layoutOf = (item: Item, cell: Cell): Layout & { readonly columns: number } => {
  const axes = variantAxes(item)
  // Only axes with several values earn a dimension: sizes S, M, L in one colour give a list of
  // sizes, and with two colours a table. From a third such axis on, the differences show only
  // through the leftover variants.
  const several = axes.filter(({ values }) => values.length > 1)
  // When no axis has several values, the last one still gives the list its labels.
  const [first, second] = several.length > 0 ? several : axes.slice(-1)
  // Without axes nothing is placed, and variantMatrix lists each variant by its full name.
  if (first === undefined) return { markup: null, placed: new Set(), columns: 0 }
  if (second !== undefined) return { ...inTwoAxes(item, first, second, cell), columns: second.values.length }
  const others = axes.filter((axis) => axis !== first)
  return { ...inOneAxis(item, first, others, cell), columns: 0 }
}

const question = (item: Item, variant: Variant): Markup => html`
  <p class="note danger" role="alert">
    <b>${item.name} · ${variant.name}</b> est épuisé d’après le stock. Le vendre quand même ?
  </p>
`

const answers = ({ settings, state }: Till, item: Item, variant: Variant): Markup => {
  // Takes the sold-out variant, the ticket's client and the shop along to the order page, so they
  // needn't be entered again.
  const order = { new: "1", item: item.id, variant: variant.id, client: state.client?.id, shop: settings.boot.shop?.id }
  return html`
    <button type="button" class="button" data-act="bq-askno">Non, choisir une autre</button>
    <a class="button" href="${addressOf("/app/pos/commandes", order)}">Commander pour un client</a>
    <button type="button" class="button primary" data-act="bq-sell">Vendre quand même</button>
  `
}

/** A shop's variants by size and colour, or whatever they differ in. */
export const variantMatrix = (till: Till, item: Item, { ask }: SheetOf<"variant">): Markup => {
  const cell = cellFor(till, item, ask)
  const { markup, placed, columns } = layoutOf(item, cell)
  // Must follow layoutOf, whose placed set decides what is left.
  const others = (item.variants ?? []).filter((variant) => !placed.has(variant))
  // An ask that matches no variant gives neither question nor answers, just the plain choice.
  const asked = item.variants?.find(({ id }) => id === ask)
  return sheetShell({
    title: item.name,
    subtitle: [item.brand, eur(item.price), item.sku && `Réf. ${item.sku}`].filter(Boolean).join(" · "),
    wide: columns > 0,
    className: columns > 5 ? "widest" : "",
    body: html`
      ${asked ? question(item, asked) : null}
      ${markup}
      ${others.length > 0 && placed.size > 0 ? html`<h3>Autres</h3>` : null}
      ${others.length > 0 ? html`<div class="choices">${others.map((variant) => cell(variant, variant.name))}</div>` : null}
    `,
    footer: asked ? answers(till, item, asked) : null,
  })
}
