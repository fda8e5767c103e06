/*
 * Lets a customer pay part of the ticket with points. The sheet offers amounts, setRedemption
 * limits the chosen one and stores it in state.pay.redeem, and the box on the payment screen then
 * shows it with a button to take it back. Limits are computed from the current ticket each time,
 * since the amount due and the customer may change in between.
 */
import { type Choice, choices } from "../items/fields.ts"
import { html, type Markup, NOTHING } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import { sheetShell } from "../markup/sheet-shell.ts"
import { beingPaid, payAmounts } from "../payment/amounts.ts"
import type { PayState } from "../records/payment.ts"
import type { Ticket } from "../records/ticket.ts"
import { eur, r2 } from "../rules/money.ts"
import type { Till } from "../till.ts"

/**
 * Amounts in euros that the sheet offers as round choices, turned into points by the shop's point
 * value.
 */
const STEPS_EUR = [5, 10, 20]

/** What the customer has yet to pay with money. */
const dueOf = (till: Till): number => {
  const paying = beingPaid(till)
  if (paying === null) return 0
  const { due, paid } = payAmounts(paying.ticket, paying.pay)
  // Never negative, even when more has been paid than is due.
  return Math.max(0, r2(due - paid))
}

const worthOf = ({ settings }: Till, points: number): number => r2(points * settings.loyalty.pointValue)

/** As many points as the ticket can take and the customer has. */
const redeemablePoints = (till: Till): number => {
  const { client } = till.state
  // Rounds down so that points are not worth more than the rest to pay: 14,50 € at 0,05 € gives
  // 290, which a balance of 120 then limits to 120. The tiny addition keeps a quotient such as
  // 2.9999999999999996 from losing a point.
  const all = Math.floor(dueOf(till) / till.settings.loyalty.pointValue + 1e-6)
  return Math.max(0, Math.min(all, client?.points ?? 0))
}

/** No more points than the ticket costs, which may have become less since they were chosen. */
export const spentPoints = ({ settings }: Till, ticket: Ticket, pay: PayState): number =>
  Math.min(pay.redeem?.points ?? 0, Math.ceil(payAmounts(ticket, pay).due / settings.loyalty.pointValue - 1e-6))

export const redeemBox = (till: Till): Markup => {
  const { pay, client, ticket } = till.state
  const { enabled, voucher } = till.settings.loyalty
  if (pay === null || ticket === null || client === null || !enabled) return NOTHING
  // Comes before the voucher check below, so points already chosen remain visible and removable.
  if (pay.redeem !== null) {
    const points = spentPoints(till, ticket, pay)
    return html`
      <div class="pay-row redeemed">
        <span class="bill-what">
          −${points} pts échangés
          <small>Solde restant ${Math.max(0, client.points - points)} pts</small>
        </span>
        <b>−${eur(payAmounts(ticket, pay).loyalty)}</b>
        <button type="button" class="button" data-act="redeem-clear" aria-label="Retirer l'échange">retirer</button>
      </div>
    `
  }
  // A remainder under a tenth of a cent counts as nothing left to pay.
  if (client.points <= 0 || dueOf(till) <= 0.001 || voucher) return NOTHING
  return html`
    <button type="button" class="button pay-client" data-act="redeem-open">
      ${glyph("gift")}Échanger des points<small>${client.points} pts dispo</small>
    </button>
  `
}

const redeemChoices = (till: Till, most: number): ReadonlyArray<Choice> => {
  const { pointValue } = till.settings.loyalty
  // Rounds up so that a step is worth at least its euros. Steps that reach the maximum are left
  // out, since the last choice covers it: with 0,05 € a point and at most 120 points, only 100
  // remains beside "Tout".
  const steps = STEPS_EUR.map((euros) => Math.ceil(euros / pointValue - 1e-9)).filter((points) => points < most)
  const choice = (points: number, label: string): Choice => ({
    act: `redeem-set:${points}`,
    label,
    detail: `→ ${eur(worthOf(till, points))}`,
  })
  return [...steps.map((points) => choice(points, `${points} pts`)), choice(most, `Tout · ${most} pts`)]
}

export const redeemSheet = (till: Till): Markup => {
  const { client, pay } = till.state
  if (client === null || pay === null) return NOTHING
  // Zero replaces the choices with a note, which also avoids offering "Tout" for no points.
  const most = redeemablePoints(till)
  const offer = html`
    <p class="note">
      1 point = ${eur(worthOf(till, 1))} · 100 pts = ${eur(worthOf(till, 100))}.<br>À régler ${eur(dueOf(till))} · ${client.points} pts disponibles · jusqu’à ${most} pts utilisables ici.
    </p>
    ${choices(redeemChoices(till, most))}
  `
  return sheetShell({
    title: "Échanger des points",
    subtitle: `${client.name} · fidélité`,
    body: most === 0 ? html`<p class="note">Rien à échanger sur ce règlement.</p>` : offer,
    footer: html`
      ${pay.redeem ? html`<button type="button" class="button danger" data-act="redeem-clear">Retirer l'échange</button>` : null}
      <button type="button" class="button" data-act="sheet:close">Fermer</button>
    `,
  })
}

export const openRedeem = (till: Till): void => {
  // The sheet draws nothing without both a customer and a payment, so it is not opened then.
  if (till.state.client !== null && till.state.pay !== null) till.open({ kind: "redeem" })
}

export const setRedemption = (till: Till, argument: string): void => {
  const { pay, client } = till.state
  if (pay === null || client === null) return
  // The argument is text from the button and is limited again here: fractions are cut, unreadable
  // text counts as 0, and a request beyond the balance or the rest to pay is reduced.
  const points = Math.max(0, Math.min(redeemablePoints(till), Math.floor(Number(argument)) || 0))
  // Zero points are stored as null, so the screen returns to the offer instead of showing an empty
  // exchange.
  pay.redeem = points > 0 ? { points, eur: worthOf(till, points) } : null
  till.open(null)
}

export const clearRedemption = (till: Till): void => {
  if (till.state.pay !== null) till.state.pay.redeem = null
  till.render()
}
