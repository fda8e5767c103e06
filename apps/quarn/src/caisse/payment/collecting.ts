import type { TillElement, TillEvent } from "../environment.ts"
import type { SplitMode } from "../records/payment.ts"
import type { Payment } from "../records/sale.ts"
import { r2, ticketTotal } from "../rules/money.ts"
import { readAmount, typedAmount } from "../rules/typed-amount.ts"
import type { Till } from "../till.ts"
import { beingPaid, newPayState, partToCollect } from "./amounts.ts"

type Stage = "tender" | "settle"

const DEFAULT_REFUSAL = "Paiement indisponible. Reprenez le ticket."

/** Asks the add-ons, one after the other, whether the payment may go on. */
export const beforePayment = async (till: Till, stage: Stage): Promise<boolean> => {
  for (const hooks of till.addOns.hooks) {
    if (typeof hooks.beforePayment !== "function") continue
    try {
      if ((await hooks.beforePayment(stage)) === false) return false
    } catch (error) {
      till.toast((error instanceof Error && error.message) || DEFAULT_REFUSAL, "error")
      return false
    }
  }
  return true
}

/** Adds a payment; the lines chosen for it are paid from then on, also when it is taken back. */
export const addPayment = (till: Till, payment: Payment): void => {
  const { pay } = till.state
  if (pay === null || !payment?.method) return
  pay.payments.push(payment)
  if (pay.splitMode === "item") {
    Object.assign(pay.claimed, pay.sel)
    pay.sel = {}
  }
  pay.entry = ""
  till.render()
  // Another till may take payments for the same ticket.
  void till.register.poll()
}

export const removePayment = (till: Till, position: string, _: TillElement, { detail = 0 }: TillEvent): void => {
  // The next payment has moved up to where a double click took one away.
  if (detail > 1) return
  till.state.pay?.payments.splice(Number(position), 1)
  till.render()
}

/** Goes to the payment screen, where everything is entered anew. */
export const startPaying = (till: Till): void => {
  const { state } = till
  if (state.ticket === null) return
  state.pay = newPayState(state.ticket.covers)
  state.view = "pay"
  till.render()
  void till.register.poll()
}

/** What the next payment may take; tells the user when that is nothing, or when nobody can read how much. */
export const partOrNotice = (till: Till): number => {
  const paying = beingPaid(till)
  if (paying === null) return 0
  const { splitMode, entry } = paying.pay
  const part = partToCollect(paying.ticket, paying.pay)
  if (part <= 0) till.toast(splitMode === "item" ? "Sélectionnez des articles" : "Déjà soldé")
  else if (splitMode === "amount" && Number.isNaN(readAmount(entry))) {
    till.toast("Indiquez le montant à encaisser.", "error")
    return 0
  }
  return part
}

const openCash = (till: Till, part: number): void => {
  const typed = r2(typedAmount(till.state.pay?.entry ?? ""))
  // Typing more than is due says what the customer hands over.
  const handed = till.state.pay?.splitMode === "amount" && typed > part + 0.001 ? typed : part
  till.open({ kind: "cash", amount: part, entry: String(handed), fresh: true })
}

export const chooseMethod = async (till: Till, method: string): Promise<void> => {
  if (!(await beforePayment(till, "tender"))) return
  const part = partOrNotice(till)
  if (part <= 0) return
  if (method === "cash") openCash(till, part)
  else addPayment(till, { method, amount: part })
}

export const setTip = (till: Till, argument: string): void => {
  const paying = beingPaid(till)
  if (paying === null) return
  const { pay, ticket } = paying
  if (argument === "x") {
    till.open({ kind: "tip", entry: pay.tip > 0 ? String(pay.tip) : "", fresh: true })
    return
  }
  pay.tip = r2((ticketTotal(ticket) * -Number.parseInt(argument, 10)) / 100) || 0
  till.render()
}

const SPLIT_MODES: ReadonlyArray<string> = ["full", "equal", "item", "amount"] satisfies ReadonlyArray<SplitMode>

export const chooseSplit = (till: Till, mode: string): void => {
  const { pay } = till.state
  if (pay === null || !SPLIT_MODES.includes(mode)) return
  pay.splitMode = mode as SplitMode
  if (mode === "item") Object.assign(pay, { tip: 0, sel: {} })
  if (till.settings.retail && mode !== "amount") pay.entry = ""
  till.render()
}

export const selectLine = (till: Till, lineId: string): void => {
  const { pay } = till.state
  if (pay === null || pay.claimed[lineId]) return
  if (pay.sel[lineId]) delete pay.sel[lineId]
  else pay.sel[lineId] = true
  till.render()
}
