/*
 * Draws the dialog that follows a settled sale and wires its buttons to their actions. The sheet
 * reads the sale from `till.state.lastSale`, which printing and mailing also rely on, and adds the
 * mail form when the sheet's own record holds one. Leaving through the "new sale" button clears
 * that shared record before the sheet closes.
 */
import { html, type Markup, NOTHING } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import { sheetShell } from "../markup/sheet-shell.ts"
import type { LastSale } from "../records/sale.ts"
import type { SheetOf } from "../records/sheets.ts"
import { addressOf } from "../rules/address.ts"
import { eur } from "../rules/money.ts"
import { closeSheet } from "../sheets/sheet-router.ts"
import { openCounterTicket } from "../ticket/current-ticket.ts"
import type { Till, TillModule } from "../till.ts"
import { renderDocumentBlocks } from "./document-blocks.ts"
import { closeReceiptMail, openReceiptMail, receiptMailForm, sendReceiptMail, typeReceiptMail } from "./mail-receipt.ts"
import { printDocument } from "./print-document.ts"
import { printReceipt } from "./print-receipt.ts"
import { buildReceipt } from "./receipt.ts"

const voucherBanner = ({ loyalty }: LastSale): Markup | null => {
  const voucher = loyalty?.voucherReady
  // A customer record without a voucher that is ready gives no banner.
  if (!loyalty || !voucher) return null
  return html`
    <div class="voucher" role="alert">
      <b>Bon fidélité de ${eur(voucher.cents / 100)} débloqué</b>
      <p>
        ${loyalty.clientName || "Le client"} a atteint ${loyalty.balance ?? 0} points. Le bon est disponible pour son prochain passage en caisse, valable ${voucher.months} mois après son émission.
      </p>
    </div>
  `
}

const link = (address: string, label: string): Markup =>
  html`<a class="button" href="${address}" target="_blank" rel="noopener">${label}</a>`

const waysOn = ({ settings }: Till, { sale, document }: LastSale): Markup => {
  const { features, boutique, words, boot } = settings
  // A missing or zero number becomes undefined, which hides the mail, invoice and exchange buttons
  // together. Printing and the next sale stay available.
  const fiscalNo = sale.fiscalNo ? String(sale.fiscalNo) : undefined
  // Parameters that are undefined are left out of the address. For sale 42 in shop_1, `exchange()`
  // ends in "?no=42&shop=shop_1", and `exchange("1")` adds "&cadeau=1" for the gift ticket.
  const exchange = (gift?: "1") => addressOf("/app/pos/echange", { no: fiscalNo, shop: boot.shop?.id, cadeau: gift })
  return html`
    ${fiscalNo && !document?.provisional ? html`<button type="button" class="button" data-act="receipt-mail">E-mail</button>` : null}
    <button type="button" class="button" data-act="receipt-print">${glyph("printer")}Imprimer</button>
    ${fiscalNo && !sale.training ? link(addressOf("/app/pos/factures", { sale: fiscalNo }), "Facture") : null}
    ${fiscalNo && boutique ? html`${link(exchange(), "Échange")}${link(exchange("1"), "Ticket cadeau")}` : null}
    <button type="button" class="button primary" data-act="receipt-new">${features.floor ? "Nouvelle commande" : words.newSale}</button>
  `
}

const receiptSheet = (till: Till, { mail }: SheetOf<"receipt">): Markup => {
  const { lastSale } = till.state
  // The footer and body both need a sale, so without one nothing is drawn.
  if (lastSale === null) return NOTHING
  const { sale } = lastSale
  return sheetShell({
    title: "Encaissement validé",
    subtitle: `${sale.label ?? ""} · #${sale.no ?? ""}`,
    wide: true,
    body: html`
      ${voucherBanner(lastSale)}
      <div id="print-receipt">${buildReceipt(till, lastSale)}</div>
      ${mail && sale.fiscalNo ? receiptMailForm(mail) : null}
    `,
    footer: waysOn(till, lastSale),
  })
}

const startNextSale = (till: Till): void => {
  // Clearing the record also tells a duplicate still under way that its receipt is gone:
  // `printDuplicate` compares against this field before it redraws.
  till.state.lastSale = null
  closeSheet(till)
  // A counter needs an empty ticket at once. With a floor plan no ticket is opened here.
  if (!till.settings.features.floor) openCounterTicket(till)
}

/** What follows a sale: its receipt, on the screen, on paper and by mail. */
export const receipts: TillModule = {
  sheets: { receipt: receiptSheet },
  verbs: {
    "receipt-print": printReceipt,
    "receipt-mail": openReceiptMail,
    "receipt-mail-cancel": closeReceiptMail,
    "receipt-mail-send": sendReceiptMail,
    "receipt-new": startNextSale,
  },
  inputs: { "receipt-mail-to": typeReceiptMail },
  // `printNow` goes straight to the printer: it neither sets `printed` nor asks the register for a
  // duplicate, unlike the "receipt-print" verb.
  api: (till) => ({
    docHtml: (document: Parameters<typeof renderDocumentBlocks>[0]) => renderDocumentBlocks(document).text,
    printNow: (document?: LastSale["document"]) => printDocument(till, document ?? null),
  }),
}
