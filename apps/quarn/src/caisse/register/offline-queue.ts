import type { TillStorage } from "../environment.ts"
import type { RegisterTicket } from "../records/register-state.ts"
import { type OpenTickets, withoutTicket, withTicket } from "../rules/open-tickets.ts"
import type { Payload, RegisterOperation } from "./register-client.ts"

export interface OfflineQueueEntry {
  readonly id: string
  readonly op: RegisterOperation
  readonly payload: Payload
  readonly ts: number
  /** A saved ticket as the till shows it: the payload names no articles. */
  readonly ticket?: RegisterTicket
}

const QUEUEABLE: ReadonlyArray<RegisterOperation> = [
  "saveTicket",
  "voidTicket",
  "moveTicket",
  "reserve",
  "clearReserve",
]

export const isQueueable = (operation: RegisterOperation): boolean => QUEUEABLE.includes(operation)

/** The ticket that an operation is about. */
export const subjectOf = ({ ticket, ticketId }: Payload): string | undefined =>
  (ticket as { readonly id?: string } | undefined)?.id ?? (ticketId as string | undefined)

/** The ticket that a save or a void changes. */
export const ticketIdOf = (operation: RegisterOperation, payload: Payload): string | undefined =>
  operation === "saveTicket" || operation === "voidTicket" ? subjectOf(payload) : undefined

/** What could not be sent, in order. It outlives the page as far as the storage allows. */
export class OfflineQueue {
  readonly #storage: TillStorage
  readonly #key: string
  #entries: ReadonlyArray<OfflineQueueEntry>

  constructor(storage: TillStorage, shopKey: string) {
    this.#storage = storage
    this.#key = `pos:oq:${shopKey}`
    this.#entries = this.#read()
  }

  get length(): number {
    return this.#entries.length
  }

  get head(): OfflineQueueEntry | undefined {
    return this.#entries[0]
  }

  has({ id }: OfflineQueueEntry): boolean {
    return this.#entries.some((entry) => entry.id === id)
  }

  /** A ticket's newer save or void takes the place of its older saves. */
  add(entry: OfflineQueueEntry): void {
    const ticketId = ticketIdOf(entry.op, entry.payload)
    this.#write([...this.#withoutSaves(ticketId), entry])
  }

  remove(id: string): void {
    this.#write(this.#entries.filter((entry) => entry.id !== id))
  }

  dropSaves(ticketId: string | undefined): void {
    const kept = this.#withoutSaves(ticketId)
    if (kept.length < this.#entries.length) this.#write(kept)
  }

  /** The open tickets as they will be once the register has heard of everything that waits here. */
  applyTo(open: OpenTickets): OpenTickets {
    return this.#entries.reduce((now, { op, payload, ticket }) => {
      if (op === "saveTicket" && ticket !== undefined) return withTicket(now, ticket)
      return op === "voidTicket" ? withoutTicket(now, String(payload.ticketId)) : now
    }, open)
  }

  /** The ticket whose save waits here. */
  ticketOf(ticketId: string): RegisterTicket | undefined {
    return this.#entries.findLast(({ ticket }) => ticket?.id === ticketId)?.ticket
  }

  holdsSave(ticketId: string): boolean {
    return this.#withoutSaves(ticketId).length < this.#entries.length
  }

  #withoutSaves(ticketId: string | undefined): ReadonlyArray<OfflineQueueEntry> {
    if (ticketId === undefined) return this.#entries
    return this.#entries.filter(({ op, payload }) => op !== "saveTicket" || ticketIdOf(op, payload) !== ticketId)
  }

  #read(): ReadonlyArray<OfflineQueueEntry> {
    try {
      const stored: unknown = JSON.parse(this.#storage.getItem(this.#key) ?? "[]")
      return Array.isArray(stored) ? stored : []
    } catch {
      return []
    }
  }

  #write(entries: ReadonlyArray<OfflineQueueEntry>): void {
    this.#entries = entries
    try {
      this.#storage.setItem(this.#key, JSON.stringify(entries))
    } catch {
      // A full or forbidden storage: the queue lives as long as the page.
    }
  }
}
