/*
 * Everything the till can do on its payment screens is bound here to the names it is called by.
 * Taps arrive as verbs and typed text as inputs; both work on the payment state in till.state.pay
 * or on the open sheet, and the views and sheets show the result. The api part offers some of the
 * same steps to callers outside, with the till already filled in.
 */
import type { TillElement } from "../environment.ts"
import type { Payment } from "../records/sale.ts"
import type { RegisterReply } from "../register/register-client.ts"
import { stepped } from "../ticket/stepped.ts"
import { openSheetOf, type Till, type TillModule } from "../till.ts"
import { remainingDue } from "./amounts.ts"
import { billView } from "./bill.ts"
import {
  addPayment,
  beforePayment,
  chooseMethod,
  chooseSplit,
  removePayment,
  selectLine,
  setTip,
  startPaying,
} from "./collecting.ts"
import { completeSale } from "./complete-sale.ts"
import { addDeferredCheque, deferredChequeSheet, openDeferredCheque } from "./deferred-cheque.ts"
import { cashSheet, confirmCash, confirmTip, keypadKey, quickCash, tipSheet } from "./keypads.ts"
import { paypadView } from "./paypad.ts"
import { settleTicket } from "./settle.ts"

/**
 * An add-on can keep the ticket from being paid by refusing it. Without a ticket the add-ons
 * aren't asked at all.
 */
const goToPay = (till: Till): void => {
  if (till.state.ticket !== null && !till.addOns.refuses("beforeTopay", till.state.ticket)) startPaying(till)
}

const stepParts = (till: Till, argument: string): void => {
  const { pay } = till.state
  // The last argument is the lower bound: a bill is split between two at least.
  if (pay !== null) pay.splitN = stepped(pay.splitN, argument, 2)
  till.render()
}

const typeAmount = ({ state, settings }: Till, { value = "" }: TillElement): void => {
  const { pay } = state
  if (pay === null) return
  pay.entry = value
  // In a shop the typed text itself chooses the mode: "20" makes it a part, an emptied field the
  // whole amount again. A split by item keeps its mode.
  if (settings.retail && pay.splitMode !== "item") pay.splitMode = value.trim() === "" ? "full" : "amount"
}

/**
 * Called once per field when the table below is built; the handler it returns stores the raw text,
 * and nothing if the cheque sheet isn't open.
 */
const chequeField = (name: "due" | "drawer" | "number" | "amount") => (till: Till, field: TillElement) => {
  const sheet = openSheetOf(till, "chqd")
  if (sheet !== null) sheet[name] = field.value ?? ""
}

const publicMembers = (till: Till) => ({
  toPay: () => startPaying(till),
  toOrder: () => till.act("tab", "order"),
  beforePayment: (stage: "tender" | "settle") => beforePayment(till, stage),
  paymentFields: () => till.addOns.fields("paymentFields", till.state.ticket, till.state.pay),
  addPayment: (payment: Payment) => addPayment(till, payment),
  remaining: () => remainingDue(till),
  settle: () => settleTicket(till),
  saleDone: (reply: RegisterReply) => completeSale(till, reply),
})

export const payment: TillModule = {
  screens: { bill: billView, paypad: paypadView },
  sheets: { cash: cashSheet, tip: tipSheet, chqd: deferredChequeSheet },
  verbs: {
    topay: goToPay,
    tip: setTip,
    "tip-ok": confirmTip,
    split: chooseSplit,
    splitn: stepParts,
    isel: selectLine,
    pm: chooseMethod,
    payrm: removePayment,
    "chqd-open": openDeferredCheque,
    "chqd-ok": addDeferredCheque,
    padk: keypadKey,
    cashq: quickCash,
    "cash-ok": confirmCash,
    settle: settleTicket,
  },
  inputs: {
    "pay-amount": typeAmount,
    "chqd-due": chequeField("due"),
    "chqd-drawer": chequeField("drawer"),
    "chqd-number": chequeField("number"),
    "chqd-amount": chequeField("amount"),
  },
  api: publicMembers,
}
