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

const entriesOf = (text: string | null): ReadonlyArray<OfflineQueueEntry> => {
  try {
    const stored: unknown = JSON.parse(text ?? "[]")
    return Array.isArray(stored) ? stored.filter(isEntry) : []
  } catch {
    return []
  }
}

export const queueKey = (shopKey: string): string => `pos:oq:${shopKey}`

/** What the register has yet to take, in order. It outlives the page as far as the storage allows. */
export class OfflineQueue {
  readonly #storage: TillStorage
  readonly #key: string
  #entries: ReadonlyArray<OfflineQueueEntry> = []
  /** What `#entries` was read from, or would be written as. */
  #text: string | null = null
  #isStored = true
  readonly #added = new Set<string>()

  constructor(storage: TillStorage, shopKey: string) {
    this.#storage = storage
    this.#key = queueKey(shopKey)
  }

  /** Read anew each time: other tabs of the till write the same list. */
  get entries(): ReadonlyArray<OfflineQueueEntry> {
    const text = this.#isStored ? this.#read() : this.#text
    if (text !== this.#text) {
      this.#text = text
      this.#entries = entriesOf(text)
    }
    return this.#entries
  }

  /** Whether something else that waits may free a table. */
  freesTables({ id }: OfflineQueueEntry): boolean {
    return this.entries.some(
      (entry) => entry.id !== id && ["voidTicket", "moveTicket", "clearReserve"].includes(entry.op),
    )
  }

  /**
   * A ticket's newer save takes the place of its older one. The register moves no ticket that it has yet to hear of, so a
   * save stays before the move.
   */
  add(entry: OfflineQueueEntry): void {
    this.#added.add(entry.id)
    const ticketId = subjectOf(entry.payload)
    const saved = entry.op === "saveTicket" ? this.#indexOf("saveTicket", ticketId) : -1
    if (saved >= 0 && saved < this.#indexOf("moveTicket", ticketId)) this.#write(this.entries.with(saved, entry))
    else this.#write([...this.entries.filter((_, at) => at !== saved), entry])
  }

  /** Whether this page added it, and not another tab or an earlier page. */
  isOwn({ id }: OfflineQueueEntry): boolean {
    return this.#added.has(id)
  }

  has({ id }: OfflineQueueEntry): boolean {
    return this.entries.some((entry) => entry.id === id)
  }

  remove(id: string): void {
    this.#write(this.entries.filter((entry) => entry.id !== id))
  }

  /** Forgets the changes that wait of a ticket. */
  drop(ticketId: string | undefined): void {
    const isChange = ({ op, payload }: OfflineQueueEntry) =>
      (op === "saveTicket" || op === "moveTicket") && subjectOf(payload) === ticketId
    const kept = this.entries.filter((entry) => !isChange(entry))
    if (kept.length < this.entries.length) this.#write(kept)
  }

  #indexOf(operation: RegisterOperation, ticketId: string | undefined): number {
    return this.entries.findLastIndex(({ op, payload }) => op === operation && subjectOf(payload) === ticketId)
  }

  #read(): string | null {
    try {
      return this.#storage.getItem(this.#key)
    } catch {
      return this.#text
    }
  }

  #write(entries: ReadonlyArray<OfflineQueueEntry>): void {
    this.#entries = entries
    this.#text = JSON.stringify(entries)
    try {
      this.#storage.setItem(this.#key, this.#text)
      this.#isStored = true
    } catch {
      // A full or forbidden storage: the queue lives as long as the page.
      this.#isStored = false
    }
  }
}
