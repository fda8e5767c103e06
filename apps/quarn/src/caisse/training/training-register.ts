import type { TillRequest, TillResponse } from "../environment.ts"
import type { Payment, Sale, VatGroup } from "../records/sale.ts"
import type { Line, Ticket } from "../records/ticket.ts"
import { percentOf } from "../rules/money.ts"

/** Splits whole cents by weight so that they still add up: the largest remainders get what is left over. */
export const allocateLargestRemainder = (amount: number, weights: ReadonlyArray<number>): Array<number> => {
  const total = Math.abs(Math.round(amount))
  const sign = amount < 0 ? -1 : 1
  const shares = weights.map((weight) => (weight > 0 && Number.isFinite(weight) ? weight : 0))
  const sum = shares.reduce((all, share) => all + share, 0)
  if (sum <= 0) return shares.map((_, at) => (at === 0 ? sign * total : 0))
  const exact = shares.map((share) => (total * share) / sum)
  const whole = exact.map(Math.floor)
  const left = total - whole.reduce((all, share) => all + share, 0)
  const order = exact.map((share, at) => ({ at, rest: share - Math.floor(share) }))
  order.sort((one, other) => other.rest - one.rest || one.at - other.at)
  for (const { at } of order.slice(0, left)) whole[at] = (whole[at] ?? 0) + 1
  return whole.map((share) => sign * share || 0)
}

const toCents = (euros: number): number => Math.round(euros * 100)

/** An amount that someone can pay: at most two decimals, not below nothing. */
const isAmount = (value: unknown): value is number =>
  typeof value === "number" &&
  Number.isFinite(value) &&
  value >= 0 &&
  Number.isSafeInteger(toCents(value)) &&
  toCents(value) / 100 === value

const lineCents = ({ unit, qty }: Line): number => toCents(unit) * Math.round(Number(qty) || 0)

const totalsOf = ({ lines, discount }: Ticket): { readonly off: number; readonly net: number } => {
  const gross = lines.reduce((sum, line) => sum + lineCents(line), 0)
  const off =
    discount === null
      ? 0
      : discount.type === "pct"
        ? percentOf(gross, discount.value)
        : Math.min(gross, Math.max(0, toCents(discount.value)))
  return { off, net: gross - off }
}

const vatOf = (lines: ReadonlyArray<Line>, net: number): ReadonlyArray<VatGroup> => {
  const sums = new Map<number, number>()
  for (const line of lines) sums.set(Number(line.vat) || 0, (sums.get(Number(line.vat) || 0) ?? 0) + lineCents(line))
  const rates = [...sums.keys()].sort((one, other) => one - other)
  const shares = allocateLargestRemainder(
    net,
    rates.map((rate) => sums.get(rate) ?? 0),
  )
  return rates.map((rate, at) => {
    const ttc = shares[at] ?? 0
    const ht = Math.round(Number((ttc / (1 + rate)).toPrecision(12)))
    return { rate, ttc: ttc / 100, ht: ht / 100, tva: (ttc - ht) / 100 }
  })
}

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
  if (!isAmount(tip) || !Array.isArray(payments) || !payments.every(isCashPayment)) return INVALID
  const { off, net } = totalsOf(ticket)
  const paid = payments.reduce((sum, { amount }) => sum + toCents(amount), 0)
  if (paid !== net + toCents(tip)) return [400, { error: "underpaid" }]
  const sale: Sale = {
    ticketId: ticket.id,
    training: true,
    no,
    label: ticket.label,
    settledAt: new Date().toISOString(),
    items: ticket.lines.map((line) => ({ ...line })),
    discount: off / 100,
    total: net / 100,
    tip,
    vat: vatOf(ticket.lines, net),
    payments: payments.map((payment) => ({
      ...payment,
      change: (toCents(payment.tendered) - toCents(payment.amount)) / 100,
    })),
  }
  return [200, { sale }]
}

/** The register of the training page: it settles the till's current ticket and refuses everything else. */
export const TrainingRegisterServer = (currentTicket: () => Ticket | null | undefined) => {
  const settled = new Set<string>()

  const answerOperation = (operation: Operation): Answer => {
    const ticket = currentTicket()
    if (!ticket || settled.has(ticket.id)) return [409, { error: "no_ticket" }]
    const { op } = operation
    if (op === "saveTicket" && operation.ticket?.id === ticket.id) return [200, {}]
    const empty = ticket.lines.length === 0
    if (operation.ticketId !== ticket.id) return REFUSED
    if (op === "voidTicket" && empty) return [200, {}]
    if (op !== "settle" || empty || operation.clientId || operation.redemption) return REFUSED
    const answer = settle(ticket, operation, settled.size + 1)
    if (answer[0] === 200) settled.add(ticket.id)
    return answer
  }

  return async (address: string, request: TillRequest = {}): Promise<TillResponse> => {
    const isOperation = request.method === "POST" && address.split("?")[0] === "/api/register"
    const [status, body] = isOperation ? answerOperation(JSON.parse(request.body ?? "{}")) : REFUSED
    return { status, json: async () => body }
  }
}
