import type { Client } from "../records/client.ts"
import type { Payment } from "../records/sale.ts"
import type { Till } from "../till.ts"

const PARK_KEEP_MS = 14 * 24 * 60 * 60 * 1000

/** What belongs to an open ticket and not to the register: its customer and what they pay from their account. */
interface ParkedEntry {
  readonly at: string
  readonly c: Client | null
  readonly p?: ReadonlyArray<Payment>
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

export const parkEntry = (
  till: Till,
  ticketId: string,
  client: Client | null,
  payments: ReadonlyArray<Payment> = [],
): void => {
  const now = Date.now()
  const kept = Object.entries(parkedTickets(till)).filter(
    ([, entry]) => now - new Date(entry?.at ?? "").getTime() < PARK_KEEP_MS,
  )
  const entry: ParkedEntry = {
    at: new Date(now).toISOString(),
    c: client?.id ? client : null,
    ...(payments.length > 0 ? { p: payments } : {}),
  }
  write(till, { ...Object.fromEntries(kept), [ticketId]: entry })
}

/** Removes the entry of a ticket and answers it. */
export const takeParked = (till: Till, ticketId: string): ParkedEntry | undefined => {
  const { [ticketId]: taken, ...others } = parkedTickets(till)
  if (taken !== undefined) write(till, others)
  return taken
}
