/*
 * Builds the receipt's markup for a settled sale. A document sent by the register takes precedence
 * and is rendered block by block, in retail with extra rows about reduced items. Without one the
 * till composes the receipt from the sale, its settings and the loyalty result, using the shared
 * row helpers.
 */
import { initialPriceOf } from "../catalogue/markdown.ts"
import { html, type Markup } from "../markup/html.ts"
import { paymentLabel } from "../payment/labels.ts"
import type { LastSale, Payment, Sale } from "../records/sale.ts"
import type { Line } from "../records/ticket.ts"
import { eur, lineTotal, r2 } from "../rules/money.ts"
import type { Till } from "../till.ts"
import { enrichReceiptBlocks, renderDocumentBlocks } from "./document-blocks.ts"
import { centred, frenchMoment, RULE, row, vatRows } from "./rows.ts"

/** Printed beside the seal when the register names no software. */
const SOFTWARE = "Ferrune Caisse 1.0"

const head = ({ settings }: Till, { training, duplicata }: Sale): Markup => {
  const { name, address, siret, vatNumber } = settings.establishment
  return html`
    ${centred(name, "title")}${centred(address)}${centred(`SIRET ${siret ?? ""} · TVA ${vatNumber ?? ""}`)}
    ${training ? html`${centred("*** MODE FORMATION ***", "title")}${centred("Ticket sans valeur fiscale")}` : null}
    ${duplicata ? centred(`DUPLICATA n°${duplicata}`, "title") : null}
  `
}

const numberText = ({ settings }: Till, { fiscalNo, no }: Sale): string => {
  // Without a fiscal number the ticket's own number stands in. With one, 1 is padded to six digits
  // and reads "000001".
  if (!fiscalNo) return `Ticket #${no ?? ""}`
  const kind = settings.features.floor ? "table" : "vente"
  return `Ticket n°${String(fiscalNo).padStart(6, "0")} · ${kind} #${no ?? ""}`
}

const itemRows = ({ settings }: Till, item: Line): Markup => {
  // Initial prices and offers are shown in retail only; elsewhere 0 and undefined suppress both
  // rows.
  const before = settings.retail ? initialPriceOf(item) : 0
  const offer = settings.retail ? item.ofr?.name : undefined
  // The initial price is per piece and is multiplied like the line: 49 for 2 pieces gives 98,
  // rounded by `r2` after the multiplication.
  return html`
    ${row(`${item.qty}× ${item.name}`, eur(lineTotal(item)))}
    ${before > 0 ? row("  Prix initial", eur(r2(before * item.qty)), "small") : null}
    ${offer ? row(`  Offre ${offer}`, "", "small") : null}
  `
}

const paymentRow = (till: Till, payment: Payment): Markup => {
  // Change is told for cash only, and not when it is zero or missing. A payment of 14.50 with 5.50
  // back reads "14,50 €" on the right and "(rendu 5,50 €)" after the label.
  const change = payment.method === "cash" && payment.change ? ` (rendu ${eur(payment.change)})` : ""
  return row(`${paymentLabel(till, payment)}${change}`, eur(payment.amount))
}

const loyaltyRows = ({ settings }: Till, { loyalty, redeemed }: LastSale): Markup | null => {
  // No loyalty result means that no customer section is drawn, not even its rule.
  if (loyalty === null) return null
  const { clientName, tier, earned = 0, balance = 0 } = loyalty
  // With the programme off the customer is still named, but points are left out.
  if (!settings.loyalty.enabled) return html`${RULE}${row("Client", clientName, "small")}`
  return html`
    ${RULE}
    ${row("Client fidélité", [clientName, tier].filter(Boolean).join(" · "), "small")}
    ${redeemed?.points ? row("Points utilisés", `−${redeemed.points} pts (−${eur(redeemed.eur)})`) : null}
    ${row("Points gagnés", `+${earned} pts`)}
    ${row("Solde fidélité", `${balance} pts`, "small")}
  `
}

/**
 * Only the first eight characters of the hash are printed. A sale without a hash gets no seal line
 * at all, software name included.
 */
const seal = ({ settings }: Till, { hash, sw }: Sale): Markup | null =>
  hash
    ? centred([sw || SOFTWARE, settings.terminal, `Sceau ${hash.slice(0, 8)}`].filter(Boolean).join(" · "), "seal")
    : null

/** The receipt that the till composes when the register sends no document. */
const ownReceipt = (till: Till, last: LastSale): Markup => {
  const { sale } = last
  const { features, establishment } = till.settings
  // `sale.total` excludes the tip, so TOTAL adds it: 14.50 with a tip of 2 gives 16.50. `r2`
  // rounds the sum. The discount is already taken off the total and its row only informs.
  return html`
    <div class="rc">
      ${head(till, sale)}${RULE}
      ${row(numberText(till, sale), frenchMoment(sale.settledAt), "small")}
      ${row(sale.label, features.covers ? `${sale.covers ?? ""} couv.` : "", "small")}${RULE}
      ${sale.items?.map((item) => itemRows(till, item))}${RULE}
      ${sale.discount ? row("Remise", `−${eur(sale.discount)}`) : null}
      ${sale.tip ? row("Pourboire", eur(sale.tip)) : null}
      ${row("TOTAL", eur(r2(sale.total + (sale.tip ?? 0))), "grand")}
      ${vatRows(sale.vat)}${RULE}
      ${sale.payments?.map((payment) => paymentRow(till, payment))}
      ${loyaltyRows(till, last)}${RULE}
      ${centred(establishment.serviceLabel)}${centred("Merci de votre visite !")}${seal(till, sale)}
    </div>
  `
}

export const buildReceipt = (till: Till, last: LastSale): Markup => {
  const { document, sale } = last
  // This holds for duplicates too: when the register sends no document with one, the till's own
  // receipt shows the number from `sale.duplicata`.
  if (document === null) return ownReceipt(till, last)
  const { blocks } = document
  // Extra rows need both the blocks and the items they are matched with; otherwise the document is
  // shown as it came.
  if (!till.settings.retail || !blocks?.length || !sale.items) return renderDocumentBlocks(document)
  // The enriched blocks go into a copy used for display. `printReceipt` passes on the stored
  // document, without these rows.
  return renderDocumentBlocks({ ...document, blocks: enrichReceiptBlocks(blocks, sale.items) })
}
