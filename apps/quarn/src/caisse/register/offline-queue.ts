import type { TillStorage } from "../environment.ts"
import type { SentTicket } from "../ticket/save-ticket.ts"
import { KeptValue } from "./kept-value.ts"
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

const parsed = (text: string | null): unknown => {
  try {
    return JSON.parse(text ?? "null")
  } catch {
    return null
  }
}

const entriesOf = (text: string | null): ReadonlyArray<OfflineQueueEntry> => {
  const stored = parsed(text)
  return Array.isArray(stored) ? stored.filter(isEntry) : []
}

/** What else there is to know of a ticket that waits to be saved. */
interface Origin {
  /** As the register may have it from here: as it last told of it, and as it was sent since. */
  readonly had: ReadonlyArray<SentTicket>
  /** When the service began that it was changed in. */
  readonly service?: string | undefined
}

type Origins = Readonly<Record<string, Origin>>

const originsOf = (text: string | null): Origins => {
  const stored = parsed(text)
  if (!isRecord(stored)) return {}
  const isOrigin = ([, origin]: readonly [string, unknown]) =>
    isRecord(origin) && Array.isArray(origin.had) && origin.had.every(isTicket)
  return Object.fromEntries(Object.entries(stored).filter(isOrigin)) as Origins
}

export const queueKey = (shopKey: string): string => `pos:oq:${shopKey}`

/** What the register has yet to take, in order. It outlives the page as far as the storage allows. */
export class OfflineQueue {
  readonly #kept: KeptValue<ReadonlyArray<OfflineQueueEntry>>
  readonly #origins: KeptValue<Origins>
  readonly #added = new Set<string>()

  constructor(storage: TillStorage, shopKey: string) {
    this.#kept = new KeptValue(storage, queueKey(shopKey), entriesOf)
    this.#origins = new KeptValue(storage, `pos:from:${shopKey}`, originsOf)
  }

  get entries(): ReadonlyArray<OfflineQueueEntry> {
    return this.#kept.value
  }

  /** Whether something else that waits may free a table. */
  freesTables({ id }: OfflineQueueEntry): boolean {
    return this.entries.some(
      (entry) => entry.id !== id && ["voidTicket", "moveTicket", "clearReserve"].includes(entry.op),
    )
  }

  /** A ticket's newer save says all that its older one did. */
  add(entry: OfflineQueueEntry, origin: Origin): void {
    this.#added.add(entry.id)
    const ticketId = subjectOf(entry.payload)
    const saved = entry.op === "saveTicket" ? this.#indexOf("saveTicket", ticketId) : -1
    if (saved >= 0) this.setHad(entry, [...this.originOf(entry).had, ...origin.had])
    else if (entry.op === "saveTicket") this.#setOrigin(ticketId, origin)
    this.#write([...this.entries.filter((_, at) => at !== saved), entry])
  }

  /** Another tab may have sent what no longer waits. */
  originOf({ payload }: OfflineQueueEntry): Origin {
    const ticketId = subjectOf(payload)
    const waits = this.#indexOf("saveTicket", ticketId) >= 0
    return (waits && this.#origins.value[ticketId ?? ""]) || { had: waits ? [] : [payload.ticket as SentTicket] }
  }

  setHad(entry: OfflineQueueEntry, had: Origin["had"]): void {
    const versions = new Map(had.map((version) => [JSON.stringify(version), version]))
    this.#setOrigin(subjectOf(entry.payload), { ...this.originOf(entry), had: [...versions.values()] })
  }

  /** Adds the drop of a ticket as it was `seen` by whoever drops it. */
  addDrop(entry: OfflineQueueEntry, seen: SentTicket): void {
    const save = this.saveOf(subjectOf(entry.payload))
    this.#setOrigin(entry.id, { had: [seen, ...(save ? this.originOf(save).had : [])] })
    this.#added.add(entry.id)
    this.#write([...this.entries, entry])
  }

  /** A ticket that is to be dropped: as it was seen, and as the register may still have it from here. */
  droppedOf({ id }: OfflineQueueEntry): Origin["had"] | undefined {
    return this.#origins.value[id]?.had
  }

  /** Whether this page added it, and not another tab or an earlier page. */
  isOwn({ id }: OfflineQueueEntry): boolean {
    return this.#added.has(id)
  }

  has({ id }: Pick<OfflineQueueEntry, "id">): boolean {
    return this.entries.some((entry) => entry.id === id)
  }

  /** What waits to be saved of a ticket. */
  saveOf(ticketId: string | undefined): OfflineQueueEntry | undefined {
    return this.entries[this.#indexOf("saveTicket", ticketId)]
  }

  remove(id: string): void {
    this.#write(this.entries.filter((entry) => entry.id !== id))
  }

  /** Removes what the register has taken. A save takes its ticket to its table, too: the moves before it are over. */
  taken({ id, op, payload }: OfflineQueueEntry): void {
    const at = this.entries.findIndex((entry) => entry.id === id)
    const isOver = (other: OfflineQueueEntry, before: number) =>
      op === "saveTicket" && before < at && other.op === "moveTicket" && subjectOf(other.payload) === subjectOf(payload)
    this.#write(this.entries.filter((other, place) => place !== at && !isOver(other, place)))
  }

  /** Forgets the changes that wait of a ticket. */
  drop(ticketId: string | undefined): void {
    const isChange = ({ op, payload }: OfflineQueueEntry) =>
      (op === "saveTicket" || op === "moveTicket") && subjectOf(payload) === ticketId
    const kept = this.entries.filter((entry) => !isChange(entry))
    if (kept.length < this.entries.length) this.#write(kept)
  }

  /** Of a ticket that is to be saved, or an entry that drops one. */
  #setOrigin(about = "", origin: Origin): void {
    const isWaiting = ([id]: readonly [string, Origin]) => this.#indexOf("saveTicket", id) >= 0 || this.has({ id })
    const waiting = Object.entries(this.#origins.value).filter(isWaiting)
    this.#origins.value = { ...Object.fromEntries(waiting), [about]: origin }
  }

  #indexOf(operation: RegisterOperation, ticketId: string | undefined): number {
    return this.entries.findLastIndex(({ op, payload }) => op === operation && subjectOf(payload) === ticketId)
  }

  #write(entries: ReadonlyArray<OfflineQueueEntry>): void {
    this.#kept.value = entries
  }
}
