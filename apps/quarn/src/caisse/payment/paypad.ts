/*
 * Draws the payment screen: what is due, tip, split, payment methods, the payments entered so far
 * and the button that settles. The markup is made anew from the till's state on every call, and
 * the buttons carry their verb and argument in data-act, so that a tap changes the state and not
 * the page. The amounts are worked out once per drawing and handed to the parts that show them;
 * only the amount field and the item chips work out their own.
 */
import { html, type Markup, NOTHING, type Piece } from "../markup/html.ts"
import { glyph, icon } from "../markup/icons.ts"
import type { PayState } from "../records/payment.ts"
import type { Payment } from "../records/sale.ts"
import type { Ticket } from "../records/ticket.ts"
import { offlineSaleMessage } from "../register/offline-sale-message.ts"
import { eur, lineTotal, r2, ticketTotal } from "../rules/money.ts"
import type { Till } from "../till.ts"
import { newPayState, type PayAmounts, payAmounts, selectedShare } from "./amounts.ts"
import { chequeDateShort, paymentLabel } from "./labels.ts"
import { methodGrid, methodIcon } from "./method-grid.ts"

const choice = (act: string, on: boolean, label: string, title = label): Markup => html`
  <button type="button" class="choice${on ? " on" : ""}" data-act="${act}" aria-pressed="${String(on)}" title="${title}">${label}</button>
`

/**
 * The placeholder shows all that remains, which is also what gets paid when the field stays empty.
 */
const amountField = (ticket: Ticket, pay: PayState): Markup => html`
  <label class="pay-amount">
    <span>Montant à encaisser</span>
    <input class="field cut" id="pay-amount" inputmode="decimal" autocomplete="off" value="${pay.entry}"
      placeholder="${eur(payAmounts(ticket, pay).remaining)}">
  </label>
`

const dueBlock = (pay: PayState, amounts: PayAmounts): Markup => {
  // The amounts come ready from payAmounts; only their wording is decided here. Parts that don't
  // apply turn into false and are filtered out before the rest is joined.
  const { due, loyalty, paid, remaining, excess, settled, toCollect } = amounts
  const parts = [
    `Total ${eur(due)}`,
    pay.tip > 0 && `pourboire ${eur(pay.tip)}`,
    loyalty > 0 && `fidélité −${eur(loyalty)}`,
    paid > 0 && `payé ${eur(paid)}`,
    excess > 0 && "retirez un paiement et saisissez-le à nouveau",
  ]
  // Settled is asked first, then excess, so one label holds at a time. When 15.95 was paid and the
  // tip of 1.45 is then taken off a ticket of 14.50, the block reads "Trop perçu 1,45 €" and the
  // small print asks for a payment to be taken back.
  const [label, amount] = settled
    ? ["Encaissé", toCollect]
    : excess > 0
      ? ["Trop perçu", excess]
      : ["Reste à payer", remaining]
  return html`
    <div class="pay-due${settled ? " settled" : ""}" role="status">
      <span>${label}</span>
      <b>${eur(amount)}</b>
      <small>${parts.filter(Boolean).join(" · ")}</small>
    </div>
  `
}

const tips = (ticket: Ticket, { tip }: PayState): Markup => {
  // The state keeps the tip only as an amount, so the percentage is found again by comparing. On
  // 14.50 a tip of 1.45 lights up "10 %", and a tip of 2 matches neither share and lights up
  // "Autre".
  const share = (percent: number) => r2((ticketTotal(ticket) * percent) / 100)
  // Without the check for a tip above zero, a ticket worth nothing would light up both percentages
  // beside "Sans", since their shares are zero as well.
  const [five, ten] = [tip > 0 && tip === share(5), tip > 0 && tip === share(10)]
  return html`
    <h3>Pourboire</h3>
    <div class="choices four">
      ${choice("tip:0", tip === 0, "Sans")}${choice("tip:-5", five, "5 %")}${choice("tip:-10", ten, "10 %")}
      ${choice("tip:x", tip > 0 && !five && !ten, "Autre")}
    </div>
  `
}

const partsStepper = ({ splitN }: PayState): Markup => html`
  <div class="stepper">
    <button type="button" data-act="splitn:-" aria-label="Une part de moins">−</button><b>${splitN}</b>
    <button type="button" data-act="splitn:+" aria-label="Une part de plus">+</button>
  </div>
`

const splitRow = ({ settings }: Till, pay: PayState): Markup => {
  const mode = pay.splitMode
  // The boutique's shorter wording gets a title that explains it; otherwise the title repeats the
  // label.
  const [equal, title] = settings.boutique ? ["DIVISER", "Diviser en parts égales"] : ["Égal", "Égal"]
  return html`
    <div class="split-row">
      <div class="choices four">
        ${choice("split:full", mode === "full", "Tout")}${choice("split:equal", mode === "equal", equal, title)}
        ${choice("split:item", mode === "item", "Article")}
        ${settings.retail ? null : choice("split:amount", mode === "amount", "Montant")}
      </div>
      ${mode === "equal" ? partsStepper(pay) : null}
    </div>
  `
}

/**
 * A line that an earlier payment claimed stays visible with its tick but can't be chosen again, or
 * it would be paid for twice. The heading shows what the lines chosen now come to.
 */
const itemChips = (ticket: Ticket, pay: PayState): Markup => html`
  <h3>Articles de ce règlement · <b>${eur(selectedShare(ticket, pay))}</b></h3>
  <div class="isplit" data-key="isplit:${ticket.id}">
    ${ticket.lines.map((line) => {
      const claimed = pay.claimed[line.lineId] === true
      const on = pay.sel[line.lineId] === true
      return html`
        <button type="button" class="choice${on ? " on" : ""}" data-act="isel:${line.lineId}" aria-pressed="${String(on)}"
          ${claimed ? html`disabled` : null}>
          <span>${line.qty}× ${line.name}</span><small>${eur(lineTotal(line))}${claimed ? " ✓" : null}</small>
        </button>
      `
    })}
  </div>
`

/**
 * A cheque to be cashed later is told apart by its chq details, not by its method, which is the
 * same as for any other cheque.
 */
const enteredLabel = (till: Till, payment: Payment): string =>
  payment.chq
    ? `Chèque différé n° ${payment.chq.number} · le ${chequeDateShort(payment.chq.due)}`
    : paymentLabel(till, payment)

/**
 * The position in the list is the only handle for taking a payment back, so the rows must keep the
 * order of the payments in the state.
 */
const entered = (till: Till, { payments }: PayState): ReadonlyArray<Piece> =>
  payments.map(
    (payment, at) => html`
      <div class="pay-row">
        ${icon(methodIcon(till, payment.method))}
        <span class="label">${enteredLabel(till, payment)}</span>
        ${payment.change ? html`<small>rendu ${eur(payment.change)}</small>` : null}
        <b>${eur(payment.amount)}</b>
        <button type="button" class="ink icon-button" data-act="payrm:${at}" aria-label="Retirer ce paiement">✕</button>
      </div>
    `,
  )

const settleButton = (till: Till, settled: boolean): Markup => {
  const online = till.register.online()
  // An add-on's label wins over both of the till's own, provided it is a text that isn't empty.
  const own = till.addOns.first("settleLabel", online, settled)
  // Being offline changes the wording and the colour but doesn't lock the button. Only a ticket
  // that isn't fully paid, or is overpaid, does that.
  const label = online ? "Valider l'encaissement" : offlineSaleMessage(till, true)
  const look = online ? "primary" : "warning"
  const busy = till.state.busy.settle
  return html`
    <button type="button" class="button ${look} pay-settle" data-act="settle" aria-busy="${String(busy)}"
      ${settled ? null : html`disabled`}>${typeof own === "string" && own ? own : label}</button>
  `
}

/**
 * True for an empty list too: a counter ticket can be put aside before anything is paid. A single
 * payment by another method rules it out, because money has then been taken.
 */
const canWait = ({ settings }: Till, { type }: Ticket, { payments }: PayState): boolean =>
  settings.retail && type === "counter" && payments.every(({ method }) => method === "deferred")

const narrowHead = (ticket: Ticket, { due }: PayAmounts): Markup => html`
  <header class="tk-head narrow-only">
    <button type="button" class="ink icon-button" data-act="tab:order" aria-label="Retour à la commande">${glyph("back")}</button>
    <div class="tk-title"><h2>${ticket.label}</h2><div class="tk-sub">${ticket.lines.length} articles · ${eur(due)}</div></div>
  </header>
`

export const paypadView = (till: Till): Markup => {
  const { state, settings, addOns } = till
  const { ticket } = state
  if (ticket === null) return NOTHING
  // Drawing the screen may create the payment state, with the number of covers as its starting
  // point. It has to happen before the amounts are worked out, and an existing state is kept, or
  // each drawing would lose the payments entered.
  state.pay ??= newPayState(ticket.covers)
  const { pay } = state
  const amounts = payAmounts(ticket, pay)
  // Split by item, the chosen lines decide the amount, so the amount field and the tips are
  // hidden. Otherwise a shop has the field at the top at all times, and a restaurant below the
  // split buttons once "Montant" is chosen.
  const byItem = pay.splitMode === "item"
  return html`
    <section class="paypad" aria-label="Encaissement" data-key="paypad:${ticket.id}">
      ${narrowHead(ticket, amounts)}
      ${settings.retail && !byItem ? amountField(ticket, pay) : null}
      ${addOns.markup("payBand")}
      ${dueBlock(pay, amounts)}
      ${till.slot("payClient")}${till.slot("redemption")}
      ${settings.features.tips && !byItem ? tips(ticket, pay) : null}
      ${splitRow(till, pay)}
      ${!settings.retail && pay.splitMode === "amount" ? amountField(ticket, pay) : null}
      ${byItem ? itemChips(ticket, pay) : null}
      <h3>Mode de règlement</h3>
      ${methodGrid(till)}
      ${entered(till, pay)}
      ${settleButton(till, amounts.settled)}
      ${canWait(till, ticket, pay) ? html`<button type="button" class="button" data-act="park">Mettre le ticket en attente</button>` : null}
    </section>
  `
}
