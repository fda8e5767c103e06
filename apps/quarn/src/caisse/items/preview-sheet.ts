/*
 * Shows an item's picture, price, stock and variants without putting anything on the ticket. The
 * item is looked up at each drawing, and price and variantRow fill in the parts that depend on the
 * till's settings and stock. The only ways on are closing the sheet or the add button, which
 * passes the item's id and no variant.
 */
import { bestMarkdown, priceOf } from "../catalogue/markdown.ts"
import { availableStock, isSoldOut, stockBadge, stockOnTile } from "../catalogue/stock.ts"
import { pictureOf } from "../catalogue/tile.ts"
import { html, type Markup, NOTHING } from "../markup/html.ts"
import { sheetShell } from "../markup/sheet-shell.ts"
import type { Item, Variant } from "../records/catalogue.ts"
import type { SheetOf } from "../records/sheets.ts"
import { eur } from "../rules/money.ts"
import type { Till } from "../till.ts"

const price = ({ settings }: Till, item: Item): Markup => {
  // Markdowns are looked for in retail alone. Elsewhere, or when none applies, the price is that
  // of the first variant, or of the item itself if it has no variants.
  const markdown = settings.retail ? bestMarkdown(item, settings.pricing) : null
  return markdown === null
    ? html`<b class="preview-price">${eur(priceOf(item, item.variants?.[0]))}</b>`
    : html`<b class="preview-price">${eur(markdown.net)} <span class="struck">${eur(markdown.base)}</span></b>`
}

/**
 * A plain row rather than a button: it informs about one variant's stock and price, and choosing
 * happens elsewhere.
 */
const variantRow = (till: Till, item: Item, variant: Variant): Markup => {
  const stock = availableStock(till, item, variant)
  return html`
    <div class="pay-row${isSoldOut(stock) ? " sold-out" : ""}">
      <span class="label">${variant.name}</span>${stockBadge(stock)}<b>${eur(priceOf(item, variant))}</b>
    </div>
  `
}

export const previewSheet = (till: Till, { itemId }: SheetOf<"preview">): Markup => {
  const item = till.settings.itemOf.get(itemId)
  // An item no longer in the catalogue closes its own sheet instead of leaving an empty one open.
  if (item === undefined) {
    till.state.sheet = null
    return NOTHING
  }
  const picture = pictureOf(till, item)
  return sheetShell({
    title: "Aperçu de l'article",
    subtitle: till.settings.categoryOf.get(item.catId)?.name ?? "",
    wide: true,
    body: html`
      ${picture ? html`<img class="bq-img preview-picture" src="${picture}" alt="">` : null}
      ${item.brand ? html`<span class="prod-brand">${item.brand}</span>` : null}
      <h2>${item.name}</h2>
      ${item.desc ? html`<p>${item.desc}</p>` : null}
      ${price(till, item)}
      ${item.sku ? html`<span class="note">Réf. ${item.sku}</span>` : null}
      ${stockBadge(stockOnTile(till, item))}
      ${item.variants?.map((variant) => variantRow(till, item, variant))}
    `,
    footer: html`
      <button type="button" class="button" data-act="sheet:close">Fermer</button>
      <button type="button" class="button primary" data-act="preview-add:${item.id}">Ajouter au ticket</button>
    `,
  })
}
