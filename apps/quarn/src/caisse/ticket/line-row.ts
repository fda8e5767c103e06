/*
 * Draws one ticket line as markup: a stepper for the quantity beside one large button with name,
 * details and price. Nothing here changes the line. The enabled buttons carry an action and the
 * line's id in data-act, for other code to act on. The till's settings decide which details
 * appear.
 */
import { initialPriceOf } from "../catalogue/markdown.ts"
import { html, type Markup, type Piece, row } from "../markup/html.ts"
import type { Line } from "../records/ticket.ts"
import { eur, lineTotal, r2 } from "../rules/money.ts"
import type { Till } from "../till.ts"

/**
 * A price of 0 is falsy, so a modifier without a surcharge shows its name alone.
 */
const modifierText = ({ name, price }: Line["mods"][number]): string => (price ? `${name} +${eur(price)}` : name)

const details = (till: Till, line: Line): ReadonlyArray<Piece> => {
  const { features, retail } = till.settings
  // Falsy text gives null and no empty span. That lets the conditions below be chained with && and
  // covers a line without modifiers, whose joined text is empty.
  const detail = (text: string | false | undefined) => (text ? html`<span class="tk-detail">${text}</span>` : null)
  return [
    detail(line.mods.map(modifierText).join(" · ")),
    detail(features.barcode && line.sku && `Réf. ${line.sku}`),
    till.addOns.markup("lineView", line),
    detail(retail && line.ofr && `Offre : ${line.ofr.name}`),
    detail(line.note && `« ${line.note} »`),
    detail(features.seats && line.seat !== 0 && `Place ${line.seat}`),
  ]
}

const price = (till: Till, line: Line): Markup => {
  const { features, retail } = till.settings
  // 0 stands for "nothing to strike through", which is also what a till outside retail gets. The
  // struck amount is for the whole quantity: an initial price of 49 and a quantity of 2 show 98,00
  // €.
  const before = retail ? initialPriceOf(line) : 0
  const struck = eur(r2(before * line.qty))
  return html`
    <span class="tk-price${before > 0 ? " marked-down" : ""}">
      ${before > 0 ? html`<span class="struck" aria-label="Prix initial ${struck}">${struck}</span>` : null}
      <b>${eur(lineTotal(line))}</b>
      <small>${eur(line.unit)} × ${line.qty}</small>
      ${features.kitchen && line.sent ? html`<small class="tk-sent">✓ envoyé</small>` : null}
    </span>
  `
}

const FIXED = "Un SAV se facture une seule fois"

/**
 * The disabled button has no data-act, so it names no action at all.
 */
const more = ({ lineId, savBill }: Line): Markup =>
  savBill
    ? html`<button type="button" disabled title="${FIXED}" aria-label="Quantité fixe : un SAV se facture une seule fois">+</button>`
    : html`<button type="button" data-act="qinc:${lineId}" aria-label="Un de plus">+</button>`

/**
 * Being sent wins over being held. The leading space matters, as the result is appended directly
 * to the class tk-line.
 */
const lineState = ({ sent, hold }: Line): string => (sent ? "" : hold ? " unsent held" : " unsent")

/** One line of the ticket: its quantity to step, and everything else as one large button. */
export const lineRow = (till: Till, line: Line): Markup => {
  const { kitchen } = till.settings.features
  // At a quantity of 1 the step down reaches 0, and changeLineQuantity then removes the line.
  const less = line.qty > 1 ? "Un de moins" : "Retirer la ligne"
  const drawn = html`
    <div class="tk-line${kitchen ? lineState(line) : ""}" data-key="${line.lineId}" data-line="${line.lineId}">
      <div class="stepper">
        <button type="button" data-act="qdec:${line.lineId}" aria-label="${less}">−</button>
        <b>${line.qty}</b>${more(line)}
      </div>
      <button type="button" class="ink tk-line-body" data-act="line:${line.lineId}">
        <span class="tk-what">
          <span class="tk-name">
            ${line.name}
            ${kitchen && line.hold && !line.sent ? html` <span class="tk-held">⏸ en attente</span>` : null}
          </span>
          ${details(till, line)}
        </span>
        ${price(till, line)}
      </button>
    </div>
  `
  return row(line.lineId, drawn)
}
