import type { Client } from "../records/client.ts"
import type { PayState } from "../records/payment.ts"
import type { Payment } from "../records/sale.ts"
import { eur, r2 } from "../rules/money.ts"
import type { Till } from "../till.ts"

const PARK_KEEP_MS = 14 * 24 * 60 * 60 * 1000

/** What belongs to an open ticket and not to the register: its customer and the payments entered for it. */
interface ParkedEntry {
  readonly at: string
  readonly c: Client | null
  readonly p?: ReadonlyArray<Payment>
  /** How the rest is to be paid. */
  readonly pay?: Omit<PayState, "payments">
}

type Parked = Readonly<Record<string, ParkedEntry>>

const keyOf = ({ settings }: Till): string => `pos:park:${settings.shopKey}`

export const parkedTickets = (till: Till): Parked => {
  try {
    const stored: unknown = JSON.parse(till.environment.window.localStorage.getItem(keyOf(till)) ?? "{}")
    return typeof stored === "object" && stored !== null && !Array.isArray(stored) ? (stored as Parked) : {}
  } catch {
    return {}
  }
}

const write = (till: Till, parked: Parked): void => {
  try {
    till.environment.window.localStorage.setItem(keyOf(till), JSON.stringify(parked))
  } catch {
    // Without storage a ticket on hold comes back without its customer.
  }
}

const isKept = ([, { at }]: readonly [string, ParkedEntry], now: number): boolean =>
  now - new Date(at).getTime() < PARK_KEEP_MS

export const parkEntry = (till: Till, ticketId: string, client: Client | null, pay: PayState | null = null): void => {
  const now = Date.now()
  const kept = Object.entries(parkedTickets(till)).filter((entry) => isKept(entry, now))
  const { payments = [], ...rest } = pay ?? {}
  const entry: ParkedEntry = {
    at: new Date(now).toISOString(),
    c: client?.id ? client : null,
    ...(payments.length > 0 ? { p: payments, pay: rest as Omit<PayState, "payments"> } : {}),
  }
  write(till, { ...Object.fromEntries(kept), [ticketId]: entry })
}

/** Money that was taken stays with its ticket, whatever becomes of the screen or the page. */
export const keepPayments = (till: Till): void => {
  const { ticket, client, pay } = till.state
  if (ticket === null || pay === null) return
  if (pay.payments.length > 0) parkEntry(till, ticket.id, client, pay)
  else if (parkedTickets(till)[ticket.id]?.p) takeParked(till, ticket.id)
}

/** What becomes of the money that was taken for these tickets when nobody settles them. */
export const moneyNote = (till: Till, ticketIds: ReadonlyArray<string>): string => {
  const parked = parkedTickets(till)
  const payments = ticketIds.flatMap((id) => parked[id]?.p ?? [])
  const taken = r2(payments.reduce((sum, { method, amount }) => sum + (method === "deferred" ? 0 : amount), 0))
  const onAccount = payments.some(({ method }) => method === "deferred")
  return `${taken > 0 ? ` ${eur(taken)} déjà encaissés sont à rendre.` : ""}${onAccount ? " L’acompte ou l’avoir prévu reste sur le compte du client." : ""}`
}

/** Removes the entry of a ticket and answers it. */
export const takeParked = (till: Till, ticketId: string): ParkedEntry | undefined => {
  const { [ticketId]: taken, ...others } = parkedTickets(till)
  if (taken !== undefined) write(till, others)
  return taken
}
