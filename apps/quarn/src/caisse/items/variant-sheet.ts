/*
 * Asks which variant of an item to sell, then puts it on the ticket. A shop gets the matrix and
 * any other till a simple list, but both send the same pick verb. In a shop, picking a sold-out
 * variant only records it in the sheet's ask, and the redrawn sheet puts the question; sellAnyway
 * and chooseAnother answer it. The verbs find their variant again through subject, so a press on a
 * closed sheet does nothing.
 */
import { priceOf } from "../catalogue/markdown.ts"
import { availableStock, isSoldOut, stockBadge } from "../catalogue/stock.ts"
import { html, type Markup, NOTHING } from "../markup/html.ts"
import { sheetShell } from "../markup/sheet-shell.ts"
import type { Item, Variant } from "../records/catalogue.ts"
import type { SheetOf } from "../records/sheets.ts"
import { eur } from "../rules/money.ts"
import { addItemLine } from "../ticket/lines.ts"
import { openSheetOf, type Till } from "../till.ts"
import { choices } from "./fields.ts"
import { variantMatrix } from "./variant-matrix.ts"

const variantList = (till: Till, item: Item, variants: ReadonlyArray<Variant>): Markup => {
  // A set keeps the distinct prices. For 10, 10 and 12 it holds two, so the subtitle says that
  // prices vary and each row shows its own; for 10 and 10 the subtitle alone shows the price.
  const prices = new Set(variants.map((variant) => priceOf(item, variant)))
  const [common = item.price] = prices
  const price = prices.size > 1 ? "Prix selon la déclinaison" : eur(common)
  return sheetShell({
    title: item.name,
    subtitle: item.sku ? `${price} · Réf. ${item.sku}` : price,
    body: choices(
      variants.map((variant) => {
        const stock = availableStock(till, item, variant)
        return {
          act: `pickvar:${variant.id}`,
          label: variant.name,
          detail: html`${prices.size > 1 ? eur(priceOf(item, variant)) : null} ${stockBadge(stock)}`,
          soldOut: isSoldOut(stock),
        }
      }),
    ),
    footer: html`<button type="button" class="button" data-act="sheet:close">Annuler</button>`,
  })
}

export const variantSheet = (till: Till, sheet: SheetOf<"variant">): Markup => {
  const item = till.settings.itemOf.get(sheet.itemId)
  // Covers both an item that is gone and one without variants, as neither leaves anything to
  // choose.
  if (!item?.variants?.length) {
    till.state.sheet = null
    return NOTHING
  }
  return till.settings.retail ? variantMatrix(till, item, sheet) : variantList(till, item, item.variants)
}

const sell = (till: Till, item: Item, variant: Variant, ignoreStock: boolean): void => {
  // Closed before the line is added, so that the drawing that follows no longer shows the choice.
  till.state.sheet = null
  addItemLine(till, item, { variant, ignoreStock })
}

const subject = (till: Till, variantId: string | null | undefined) => {
  const sheet = openSheetOf(till, "variant")
  const item = till.settings.itemOf.get(sheet?.itemId ?? "")
  const variant = item?.variants?.find(({ id }) => id === variantId)
  return sheet && item && variant ? { sheet, item, variant } : null
}

/** In a shop a variant that is out of stock is sold only after a question. */
export const pickVariant = (till: Till, variantId: string): void => {
  const chosen = subject(till, variantId)
  if (chosen === null) return
  const { sheet, item, variant } = chosen
  // Stock is read at the press, not taken from the drawing, as it may have changed since. Outside
  // retail no question is put.
  if (till.settings.retail && isSoldOut(availableStock(till, item, variant))) {
    sheet.ask = variantId
    till.render()
  } else sell(till, item, variant, false)
}

export const sellAnyway = (till: Till): void => {
  // The variant comes from ask, so without a question pending nothing is sold.
  const chosen = subject(till, openSheetOf(till, "variant")?.ask)
  if (chosen !== null) sell(till, chosen.item, chosen.variant, true)
}

export const chooseAnother = (till: Till): void => {
  const sheet = openSheetOf(till, "variant")
  if (sheet !== null) sheet.ask = null
  till.render()
}
