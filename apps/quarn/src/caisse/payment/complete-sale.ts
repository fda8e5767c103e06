import type { Payment, Sale } from "../records/sale.ts"
import type { Line, Ticket } from "../records/ticket.ts"
import type { RegisterReply } from "../register/register-client.ts"
import { centsOf, eur, r2 } from "../rules/money.ts"
import { closeTicket, tellClosedElsewhere } from "../ticket/current-ticket.ts"
import { isUnsaved, saveTicket } from "../ticket/save-ticket.ts"
import type { Till } from "../till.ts"
import { paymentLabel } from "./labels.ts"
import { recordDeferredCheques } from "./record-deferred-cheques.ts"

export const saleOf = (sales: ReadonlyArray<Sale> | undefined, ticketId: string): Sale | undefined =>
  sales?.find((sale) => sale.ticketId === ticketId)

const pointsText = ({ redeemed, loyalty }: RegisterReply): string => {
  const spent = redeemed?.points ? ` · −${redeemed.points} pts` : ""
  return loyalty ? `${spent} · +${loyalty.earned ?? 0} pts` : spent
}

type Items = ReadonlyArray<Pick<Line, "lineId" | "qty">>
type Sold = Pick<Sale, "ticketId"> & { readonly items?: Items }

/** The versions that the register may have had from here when another till sold the ticket, the newest last. */
type Had = ReadonlyArray<{ readonly lines: Items }>

/** What of a line the sale took from here. The rest of what was sold is another till's doing. */
const countedIn = (lineId: string, sold: number, had: Had): number => {
  const counts = had.map(({ lines }) => lines.find((line) => line.lineId === lineId)?.qty ?? 0)
  return counts.includes(sold) ? sold : (counts.at(-1) ?? sold)
}

/** A ticket of what was added after the register had sold the rest, which the till learned late. */
const addedSince = (till: Till, { ticketId, items = [] }: Sold, had: Had): Ticket | null => {
  const { state, newId } = till
  const ticket = state.ticket?.id === ticketId ? state.ticket : state.register.tickets[ticketId]
  const sold = new Map(items.map(({ lineId, qty }) => [lineId, qty]))
  // A register that doesn't say which lines it sold sold all of them.
  if (ticket === undefined || !isUnsaved(till, ticketId) || sold.size === 0 || sold.has(undefined as never)) return null
  const lines = ticket.lines
    .map((line) => ({ ...line, qty: line.qty - countedIn(line.lineId, sold.get(line.lineId) ?? 0, had) }))
    .filter(({ qty }) => qty > 0)
  return lines.length === 0 ? null : { ...ticket, id: newId("tk"), no: null, discount: null, lines }
}

const keepOpen = (till: Till, ticket: Ticket): void => {
  void saveTicket(till, ticket)
  till.toast("Les articles ajoutés depuis attendent sur un nouveau ticket.")
}

/** What each way to pay came to. */
const sumsOf = (till: Till, payments: ReadonlyArray<Payment>): string => {
  const cents = new Map<string, number>()
  for (const { method, amount } of payments) cents.set(method, (cents.get(method) ?? 0) + centsOf(amount))
  return [...cents]
    .map(([method, sum]) => `${paymentLabel(till, { method })} ${eur(sum / 100)}`)
    .sort()
    .join(", ")
}

/** An earlier try may have made the sale, before the customer chose to pay otherwise. */
const tellOtherPayments = (till: Till, { payments }: Sale, entered: ReadonlyArray<Payment> | undefined): void => {
  if (payments === undefined || entered === undefined) return
  const booked = sumsOf(till, payments)
  if (booked === sumsOf(till, entered)) return
  till.toast(`La vente était déjà enregistrée : ${booked}. Le paiement saisi depuis n’est pas compté.`, "error")
}

/** Another till may have taken something off while the settlement was on its way. */
const tellExcess = ({ toast }: Till, { payments = [], total, tip = 0 }: Sale): void => {
  const excess = payments.reduce((sum, { amount }) => sum + centsOf(amount), -centsOf(total) - centsOf(tip))
  if (excess > 0) toast(`La note a changé sur une autre caisse. Trop perçu, à rendre : ${eur(excess / 100)}.`, "error")
}

const tellPage = ({ environment }: Till, reply: RegisterReply): void => {
  try {
    environment.window.dispatchEvent?.(new CustomEvent("qev:sale", { detail: { sale: reply.sale, resp: reply } }))
  } catch {
    // The page around the till may do without.
  }
}

/** Closes a sold ticket here, and answers whether something was added since, which then waits on a ticket of its own. */
const closeSold = (till: Till, sale: Sold, had: Had = []): boolean => {
  const rest = addedSince(till, sale, had)
  closeTicket(till, sale.ticketId)
  till.state.ownTickets.delete(sale.ticketId)
  if (rest !== null) keepOpen(till, rest)
  return rest !== null
}

/** A ticket that was to be saved is open no more. */
export const closeLate = (till: Till, reply: RegisterReply, sold: Sold, had: Had): void => {
  const { state, register } = till
  const isCurrent = state.ticket?.id === sold.ticketId
  const mayBeOurs = state.unconfirmedTickets.delete(sold.ticketId)
  register.absorb(reply)
  if (!closeSold(till, sold, mayBeOurs ? [] : had) && isCurrent) tellClosedElsewhere(till)
  till.render()
}

/** The same, when the register tells of its sale: by an earlier try from here, or by another till. */
export const takeLateSale = (till: Till, reply: RegisterReply & { readonly sale: Sale }, had: Had): void => {
  const { ticket, unconfirmedTickets } = till.state
  const { ticketId } = reply.sale
  if (ticket?.id === ticketId && unconfirmedTickets.has(ticketId)) completeSale(till, reply)
  else closeLate(till, reply, reply.sale, had)
}

/** Whoever went on to something else, after a settlement that got no answer, was told that there may be no sale. */
export const tellLateSales = ({ state, toast }: Till, sales: ReadonlyArray<Sale> = []): void => {
  for (const { ticketId, label, total, tip = 0 } of sales) {
    if (state.ticket?.id === ticketId || !state.unconfirmedTickets.delete(ticketId)) continue
    toast(`${label} : la vente de ${eur(r2(total + tip))} est bien enregistrée.`, "success")
  }
}

/** The ticket is sold: shows its receipt. */
export const completeSale = (till: Till, reply: RegisterReply): void => {
  const { state, register } = till
  const { sale, nativePrint = null, loyalty = null, redeemed = null } = reply
  if (sale === undefined) return
  const wasTried = state.unconfirmedTickets.delete(sale.ticketId)
  const entered = wasTried && state.ticket?.id === sale.ticketId ? state.pay?.payments : undefined
  state.heldReply = null
  recordDeferredCheques(till, sale)
  register.absorb(reply)
  state.lastSale = { sale, document: nativePrint, loyalty, redeemed, printed: false }
  closeSold(till, sale)
  state.view = "floor"
  till.open({ kind: "receipt" })
  till.toast(`Encaissement validé · ${eur(r2(sale.total + (sale.tip ?? 0)))}${pointsText(reply)}`, "success")
  tellOtherPayments(till, sale, entered)
  tellExcess(till, sale)
  till.addOns.tell("afterSettle", reply)
  tellPage(till, reply)
}
