/*
 * Plays the part of the till's register within the page, without a network. A request is parsed
 * into an operation and compared with the current ticket; `settle` then checks the money and
 * builds the sale. Only ids of settled tickets are remembered, for as long as the returned
 * function lives: they bar a second settlement and number the sales.
 */
import type { TillRequest, TillResponse } from "../environment.ts"
import type { Payment, Sale } from "../records/sale.ts"
import type { Ticket } from "../records/ticket.ts"
import { centsOf, ticketDiscount, ticketTotal } from "../rules/money.ts"
import { vatOf } from "../rules/vat.ts"

/** An amount that a customer can pay: at most two decimals, not below nothing. */
const isAmount = (value: unknown): value is number =>
  typeof value === "number" &&
  Number.isFinite(value) &&
  value >= 0 &&
  Number.isSafeInteger(centsOf(value)) &&
  centsOf(value) / 100 === value

/**
 * The payments come from parsed JSON, so an entry may be `null`; `?.` makes it fail the check
 * instead of throwing.
 */
const isCashPayment = (payment: Partial<Payment>): payment is Payment & { readonly tendered: number } =>
  payment?.method === "cash" &&
  isAmount(payment.amount) &&
  payment.amount > 0 &&
  isAmount(payment.tendered) &&
  payment.tendered >= payment.amount

interface Operation {
  readonly op?: string
  readonly ticket?: { readonly id?: string }
  readonly ticketId?: string
  readonly clientId?: unknown
  readonly redemption?: unknown
  readonly tip?: unknown
  readonly payments?: unknown
}

type Answer = readonly [status: number, body: object]

const REFUSED: Answer = [403, {}]
const INVALID: Answer = [400, { error: "invalid_payment" }]

const settle = (ticket: Ticket, { tip, payments }: Operation, no: number): Answer => {
  // Everything must be a valid amount before any arithmetic. A missing tip is invalid as well; no
  // tip has to be sent as 0.
  if (!isAmount(tip) || !Array.isArray(payments) || !payments.every(isCashPayment)) return INVALID
  const total = ticketTotal(ticket)
  // Added up in whole cents, since decimals drift: 0.1 + 0.2 isn't exactly 0.3.
  const paid = payments.reduce((sum, { amount }) => sum + centsOf(amount), 0)
  if (paid !== centsOf(total) + centsOf(tip)) return [400, { error: "underpaid" }]
  // The lines are copied so that the sale doesn't share its line objects with the ticket. Change
  // is computed in cents too: 1000 − 610 = 390, so 3.9.
  const sale: Sale = {
    ticketId: ticket.id,
    training: true,
    no,
    label: ticket.label,
    settledAt: new Date().toISOString(),
    items: ticket.lines.map((line) => ({ ...line })),
    discount: ticketDiscount(ticket),
    total,
    tip,
    vat: vatOf(ticket),
    payments: payments.map((payment) => ({
      ...payment,
      change: (centsOf(payment.tendered) - centsOf(payment.amount)) / 100,
    })),
  }
  return [200, { sale }]
}

/** The register of the training page: it settles the till's current ticket and refuses everything else. */
export const TrainingRegisterServer = (currentTicket: () => Ticket | null | undefined) => {
  const settled = new Set<string>()

  const answerOperation = (operation: Operation): Answer => {
    // Asked anew for each operation, because the till moves on to other tickets.
    const ticket = currentTicket()
    if (!ticket || settled.has(ticket.id)) return [409, { error: "no_ticket" }]
    const { op } = operation
    // Must precede the `ticketId` check, as this operation is recognised by the id within its
    // `ticket`. It is acknowledged and nothing is stored.
    if (op === "saveTicket" && operation.ticket?.id === ticket.id) return [200, {}]
    const empty = ticket.lines.length === 0
    if (operation.ticketId !== ticket.id) return REFUSED
    // Just an empty ticket can be voided here; `LocalTraining` drops one with lines by booting a
    // new till.
    if (op === "voidTicket" && empty) return [200, {}]
    if (op !== "settle" || empty || operation.clientId || operation.redemption) return REFUSED
    // With two tickets settled, the next sale is number 3. A failed attempt adds no id and so uses
    // up no number.
    const answer = settle(ticket, operation, settled.size + 1)
    if (answer[0] === 200) settled.add(ticket.id)
    return answer
  }

  return async (address: string, request: TillRequest = {}): Promise<TillResponse> => {
    // The query string is ignored. Any other address or method gets 403 without its body being
    // parsed.
    const isOperation = request.method === "POST" && address.split("?")[0] === "/api/register"
    const [status, body] = isOperation ? answerOperation(JSON.parse(request.body ?? "{}")) : REFUSED
    return { status, json: async () => body }
  }
}
