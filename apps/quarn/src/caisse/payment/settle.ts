import { spentPoints } from "../customers/redemption.ts"
import type { PayState } from "../records/payment.ts"
import type { Payment, Sale } from "../records/sale.ts"
import type { Ticket } from "../records/ticket.ts"
import { subjectOf } from "../register/offline-queue.ts"
import { offlineSaleMessage } from "../register/offline-sale-message.ts"
import { type Payload, type RegisterAnswer, RegisterFailure, type RegisterReply } from "../register/register-client.ts"
import { tellKept } from "../register/replay.ts"
import { inTime } from "../rules/in-time.ts"
import { isClosedElsewhere, lookAgain, tellClosedElsewhere } from "../ticket/current-ticket.ts"
import { persistTicket, saveChanges } from "../ticket/save-ticket.ts"
import type { Till } from "../till.ts"
import { beingPaid, payAmounts } from "./amounts.ts"
import { beforePayment } from "./collecting.ts"
import { completeSale, saleOf } from "./complete-sale.ts"
import { keepDeferredCheques } from "./record-deferred-cheques.ts"
import { recoverSettleTimeout } from "./recover-settlement.ts"

const SETTLE_TIMEOUT_MS = 10_000

interface Attempt {
  readonly attempted: boolean
  readonly status?: number
}

const addOnSettles = (till: Till, attempt: Attempt): boolean => {
  const { ticket, pay, client } = till.state
  return till.addOns.takes("offlineSettle", ticket, pay, client, attempt)
}

const settleRequest = (till: Till, ticket: Ticket, pay: PayState): Payload => ({
  ticketId: ticket.id,
  tip: pay.tip,
  payments: pay.payments.map(({ method, amount, tendered, ref }) => ({ method, amount, tendered, ref })),
  ...(till.state.client ? { clientId: till.state.client.id } : {}),
  ...(pay.redeem ? { redemption: { points: spentPoints(till, ticket, pay) } } : {}),
  ...till.addOns.fields("settleFields", ticket, pay),
})

const refuseOffline = (till: Till): void => {
  if (addOnSettles(till, { attempted: false })) return
  till.toast(`${offlineSaleMessage(till)} La commande est sauvegardée.`, "error")
  void saveChanges(till)
}

/** The register is there, and others sit at the ticket's table. */
const tellTableTaken = ({ toast }: Till, { label }: Ticket): void =>
  toast(
    `${label} n'a pas pu être enregistrée. Ouvrez cette commande et touchez « Transférer » ou « Libérer ».`,
    "error",
  )

/** Brings the till and the register to the same ticket. */
const agree = async (till: Till, ticket: Ticket): Promise<RegisterAnswer> => {
  await till.state.saves.quiet(ticket.id)
  const answer = await saveChanges(till)
  if (answer.status === 0) await lookAgain(till, ticket)
  return answer
}

const OFFER_CHANGED = "L'offre a changé : vérifiez le ticket puis encaissez."
const CHANGED_ELSEWHERE = "La note a changé sur une autre caisse : vérifiez-la puis encaissez."

/** The register settles the ticket as it knows it. Tells why that can't be now, and answers whether it can. */
const isReady = async (till: Till, ticket: Ticket, pay: PayState): Promise<boolean> => {
  const { register } = till
  const answer = await inTime(till.environment, agree(till, ticket), SETTLE_TIMEOUT_MS)
  if (answer === null) register.setOnline(false)
  const { status, j } = answer ?? { status: 0, j: {} }
  if (j.error === "table_busy") tellTableTaken(till, ticket)
  // Any other refusal was told.
  if (status >= 400 || j.ok === false) return false
  const waits = register.waiting().some(({ payload }) => subjectOf(payload) === ticket.id)
  if (waits && register.online()) tellKept(till)
  else if (waits || answer === null) refuseOffline(till)
  else if (isClosedElsewhere(till, ticket)) tellClosedElsewhere(till)
  else if (payAmounts(ticket, pay).settled) return true
  else till.toast(status > 0 && till.settings.retail ? OFFER_CHANGED : CHANGED_ELSEWHERE, "error")
  return false
}

/** The settlement may have arrived all the same: the next try finds out. */
const failWithoutNetwork = (till: Till, ticketId: string): void => {
  till.state.unconfirmedTickets.set(ticketId, Promise.resolve())
  till.register.setOnline(false)
  if (addOnSettles(till, { attempted: true, status: 0 })) return
  const offline = till.settings.boot.ext?.offline
  const closed = offline && !offline.real && offline.why && !till.state.register.training
  till.toast(
    closed
      ? `${offlineSaleMessage(till)} La commande est sauvegardée.`
      : "Encaissement indisponible hors ligne, la commande est sauvegardée",
    "error",
  )
}

const REFUSALS: Readonly<Record<string, string>> = {
  underpaid: "Montant insuffisant",
  fiscal_unavailable: "Journal fiscal indisponible : encaissement NON enregistré, réessayez",
}

const takeOfferChange = async (till: Till): Promise<void> => {
  till.toast(OFFER_CHANGED, "error")
  await persistTicket(till, true)
  till.render()
}

const paidWith = (payments: ReadonlyArray<Payment> = []): string =>
  JSON.stringify(payments.map(({ method, amount, tendered, ref }) => [method, amount, tendered, ref]))

/**
 * This till's own sale of a ticket that the register no longer has: of an earlier try, or of this one, which Chromium sends
 * again by itself when a connection ends before the answer. Another till's sale has taken other payments, or was known before.
 */
const settledBefore = ({ state }: Till, ticketId: string, { error, sales }: RegisterReply): Sale | undefined => {
  const sale = error === "no_ticket" ? saleOf(sales, ticketId) : undefined
  const wasKnown = saleOf(state.register.sales, ticketId) !== undefined
  const isSame = !wasKnown && paidWith(sale?.payments) === paidWith(state.pay?.payments)
  return state.unconfirmedTickets.has(ticketId) || isSame ? sale : undefined
}

/** Something on the way to the register answered in its place: the sale may be made all the same. */
const saysNothing = ({ status, j }: RegisterAnswer): boolean => status < 400 || (status >= 500 && !j.error)

const takeRefusal = (till: Till, ticketId: string, { status, j }: RegisterAnswer): void => {
  const code = j.error ?? ""
  if (till.addOns.takes("settleError", code, j, status)) return
  // An earlier try may have sold it before the service was closed, which takes its sales off the list.
  else if (code === "no_ticket" && till.state.unconfirmedTickets.has(ticketId)) tellClosedElsewhere(till)
  else if (till.settings.retail && code === "offer_expired") void takeOfferChange(till)
  else till.toast(REFUSALS[code] ?? "Échec", "error")
}

/** The reply of an earlier try that came while this one was on its way. */
const takeHeldReply = (till: Till, ticketId: string): boolean => {
  const held = till.state.heldReply
  if (held?.ticketId !== ticketId) return false
  till.state.heldReply = null
  completeSale(till, held.reply)
  return true
}

const takeAnswer = async (till: Till, ticketId: string, answer: RegisterAnswer): Promise<void> => {
  const { status, j } = answer
  if (status < 400 && j.sale !== undefined) return completeSale(till, j)
  if (takeHeldReply(till, ticketId)) return
  const before = settledBefore(till, ticketId, j)
  if (before !== undefined) return completeSale(till, { ...j, sale: before })
  if (status >= 500 && addOnSettles(till, { attempted: true, status })) return
  if (saysNothing(answer)) await recoverSettleTimeout(till, ticketId)
  else takeRefusal(till, ticketId, answer)
}

const takeFailure = async (till: Till, ticketId: string, error: unknown): Promise<void> => {
  if (!(error instanceof RegisterFailure)) throw error
  if (error.reason === "auth" || takeHeldReply(till, ticketId)) return
  if (error.reason === "timeout") await recoverSettleTimeout(till, ticketId, error.pending)
  else failWithoutNetwork(till, ticketId)
}

const settleOnline = async (till: Till, ticket: Ticket, pay: PayState): Promise<void> => {
  const { state, register } = till
  const busy = (now: boolean): void => {
    state.busy.settle = now
    till.render()
  }
  busy(true)
  try {
    if (!(await isReady(till, ticket, pay))) return busy(false)
    keepDeferredCheques(till)
    const answer = await register.call("settle", settleRequest(till, ticket, pay), SETTLE_TIMEOUT_MS)
    busy(false)
    register.markContact()
    await takeAnswer(till, ticket.id, answer)
  } catch (error) {
    busy(false)
    await takeFailure(till, ticket.id, error)
  }
}

/** Hands the paid ticket to the register, which makes a sale of it. */
export const settleTicket = async (till: Till): Promise<void> => {
  const { state } = till
  const before = beingPaid(till)
  if (state.busy.settle || before === null || !(await beforePayment(till, "settle"))) return
  const paying = beingPaid(till)
  if (state.busy.settle || paying?.ticket !== before.ticket) return
  if (!payAmounts(paying.ticket, paying.pay).settled) return
  if (till.register.online()) await settleOnline(till, paying.ticket, paying.pay)
  else refuseOffline(till)
}
