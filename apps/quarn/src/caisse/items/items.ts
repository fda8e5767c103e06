/*
 * Joins the sheets and verbs of this folder into one module for the till. A sheet is found by the
 * kind given to till.open, and a verb by the name its button carries in data-act, so a key changed
 * here must change in the markup too.
 */
import type { TillModule } from "../till.ts"
import { coversSheet, openWithCovers, stepCovers } from "./covers-sheet.ts"
import { addFreeItem, chooseRate, freeItemSheet, openFreeItem } from "./free-item.ts"
import { lineSheet, lineVerbs } from "./line-sheet.ts"
import { addWithOptions, modifierSheet, toggleOption } from "./modifier-sheet.ts"
import { previewSheet } from "./preview-sheet.ts"
import { discountSheet, openDiscount, renameSheet, renameTicket } from "./ticket-sheets.ts"
import { chooseAnother, pickVariant, sellAnyway, variantSheet } from "./variant-sheet.ts"

/** The sheets that shape what goes on the ticket. */
export const items: TillModule = {
  sheets: {
    covers: coversSheet,
    modifier: modifierSheet,
    variant: variantSheet,
    preview: previewSheet,
    line: lineSheet,
    discount: discountSheet,
    rename: renameSheet,
    custom: freeItemSheet,
  },
  verbs: {
    ...lineVerbs,
    step: stepCovers,
    "covers-open": openWithCovers,
    modopt: toggleOption,
    modadd: addWithOptions,
    pickvar: pickVariant,
    "bq-sell": sellAnyway,
    "bq-askno": chooseAnother,
    discount: openDiscount,
    // Opens without looking at the ticket; renameSheet draws nothing when there is none.
    rename: (till) => till.open({ kind: "rename" }),
    "rename-save": renameTicket,
    custom: openFreeItem,
    "cust-vat": chooseRate,
    "cust-add": addFreeItem,
  },
}
