/*
 * Turns a closed service into the markup that is shown and printed. A document written by the
 * register is rendered as it stands. Without one, the receipt is put together from the report's
 * figures, and the fiscal rows are added if the report has them.
 */
import { html, type Markup } from "../markup/html.ts"
import { methodLabel } from "../payment/labels.ts"
import { renderDocumentBlocks } from "../receipt/document-blocks.ts"
import { centred, frenchMoment, RULE, row, vatRows } from "../receipt/rows.ts"
import type { ZClosing, ZReport } from "../records/sale.ts"
import { eur } from "../rules/money.ts"
import type { Till } from "../till.ts"

/**
 * Without fiscal data the rows are left out altogether, as null adds nothing to the receipt.
 */
const fiscalRows = ({ fiscal }: ZReport): Markup | null => {
  if (!fiscal) return null
  // The seal shows the first 8 characters of the hash. A missing `sw` or a false `training` is
  // filtered out before joining, so no stray separator is left.
  const seal = [fiscal.sw, `Sceau ${(fiscal.hash ?? "").slice(0, 8)}`, fiscal.training && "FORMATION"]
  return html`
    ${RULE}
    ${row("Clôture Z n°", fiscal.zNo, "small")}
    ${row("Total période (journal)", eur(fiscal.totals?.ttc), "small")}
    ${row("Grand total perpétuel", eur(fiscal.perpetual?.ttc), "small")}
    ${centred(seal.filter(Boolean).join(" · "), "seal")}
  `
}

/** The report of a closed service, as it is printed. */
export const buildZReport = (till: Till, { report, document }: ZClosing): Markup => {
  // The register's document wins over the figures, which aren't mixed into it.
  if (document !== null) return renderDocumentBlocks(document)
  const { features, establishment } = till.settings
  const { serviceDate, closedAt, salesCount = 0, covers = 0, byMethod = [], tips = 0, gross, vat } = report
  return html`
    <div class="rc">
      ${centred("CLÔTURE Z", "title")}${centred(establishment.name)}${RULE}
      ${row("Service", serviceDate, "small")}${row("Clôturé", frenchMoment(closedAt), "small")}
      ${row("Tickets", salesCount, "small")}${features.covers ? row("Couverts", covers, "small") : null}${RULE}
      ${byMethod.map(({ method, count, amount }) => row(`${methodLabel(till, method)}${count ? ` (${count})` : ""}`, eur(amount)))}
      ${RULE}
      ${tips > 0 ? row("Pourboires", eur(tips)) : null}${row("CA TTC", eur(gross), "grand")}${vatRows(vat)}${RULE}
      ${centred(`Total ${salesCount} ticket(s), ${eur(gross)}`)}${fiscalRows(report)}
      ${centred(features.floor ? "Bon service !" : "Bonne journée !")}
    </div>
  `
}
