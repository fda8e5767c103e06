import type { TillStorage } from "../environment.ts"
import type { Payload, RegisterOperation } from "./register-client.ts"

export interface OfflineQueueEntry {
  readonly id: string
  readonly op: RegisterOperation
  readonly payload: Payload
  readonly ts: number
}

const QUEUEABLE: ReadonlyArray<unknown> = [
  "saveTicket",
  "voidTicket",
  "moveTicket",
  "reserve",
  "clearReserve",
] satisfies ReadonlyArray<RegisterOperation>

export const isQueueable = (operation: RegisterOperation): boolean => QUEUEABLE.includes(operation)

/** The ticket that an operation is about. */
export const subjectOf = ({ ticket, ticketId }: Payload): string | undefined =>
  (ticket as { readonly id?: string } | undefined)?.id ?? (ticketId as string | undefined)

const isRecord = (stored: unknown): stored is Payload => typeof stored === "object" && stored !== null

const isTicket = (stored: unknown): boolean =>
  isRecord(stored) &&
  typeof stored.id === "string" &&
  Array.isArray(stored.lines) &&
  stored.lines.every((line) => isRecord(line) && Array.isArray(line.mods))

const isEntry = (stored: unknown): stored is OfflineQueueEntry =>
  isRecord(stored) &&
  typeof stored.id === "string" &&
  QUEUEABLE.includes(stored.op) &&
  isRecord(stored.payload) &&
  (stored.op !== "saveTicket" || isTicket(stored.payload.ticket))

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

  get entries(): ReadonlyArray<OfflineQueueEntry> {
    return this.#entries
  }

  get freesTables(): boolean {
    return this.#entries.some(({ op }) => op === "voidTicket" || op === "moveTicket" || op === "clearReserve")
  }

  /** A ticket's newer save or void takes the place of its older saves. */
  add(entry: OfflineQueueEntry): void {
    const replaces = entry.op === "saveTicket" || entry.op === "voidTicket"
    this.#write([...(replaces ? this.#withoutSaves(subjectOf(entry.payload)) : this.#entries), entry])
  }

  remove(id: string): void {
    this.#write(this.#entries.filter((entry) => entry.id !== id))
  }

  dropSaves(ticketId: string | undefined): void {
    const kept = this.#withoutSaves(ticketId)
    if (kept.length < this.#entries.length) this.#write(kept)
  }

  #withoutSaves(ticketId: string | undefined): ReadonlyArray<OfflineQueueEntry> {
    return this.#entries.filter(({ op, payload }) => op !== "saveTicket" || subjectOf(payload) !== ticketId)
  }

  #read(): ReadonlyArray<OfflineQueueEntry> {
    try {
      const stored: unknown = JSON.parse(this.#storage.getItem(this.#key) ?? "[]")
      return Array.isArray(stored) ? stored.filter(isEntry) : []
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
