import { randomUUID } from "node:crypto"
import { Schema } from "effect"
import { canonical, editsSince, Item, type Mutation, validateMutation } from "./items.ts"
import { refuse } from "./problem.ts"

const EVENT = "VeskItemChanged"
const MAX_ENTRIES = 100_000
/** A UUID of version 7: it begins with its time, so that the later id is the greater text. */
const ENTRY_ID = /^[0-9a-f]{8}-[0-9a-f]{4}-7[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/

const Entry = Schema.Struct({
  id: Schema.String,
  event: Schema.String,
  primaryKey: Schema.String,
  payload: Schema.String,
})
export type Entry = typeof Entry.Type

export const Entries = Schema.Array(Entry).check(Schema.isMaxLength(MAX_ENTRIES))

/** What a device knew after its last exchange, and what its own state was then. */
export const Checkpoint = Schema.Struct({ entries: Entries, applied: Schema.Array(Item) })
export type Checkpoint = typeof Checkpoint.Type

const idAt = (time: number): string => {
  const digits = time.toString(16).padStart(12, "0")
  return `${digits.slice(0, 8)}-${digits.slice(8)}-7${randomUUID().slice(15)}`
}

const timeOf = ({ id }: Entry): number => Number.parseInt(id.slice(0, 8) + id.slice(9, 13), 16)

const mutationOf = ({ primaryKey, payload }: Entry): Mutation => {
  const mutation = validateMutation(JSON.parse(payload))
  return mutation.key === primaryKey && canonical(mutation) === payload ? mutation : refuse("Invalid event payload")
}

/** Refuses whatever no device would write, and gives the profiles that were deleted. */
export const check = (entries: ReadonlyArray<Entry>): ReadonlySet<string> => {
  const seen = new Map<string, Entry>()
  const retired = new Set<string>()
  for (const entry of entries) {
    if (entry.event !== EVENT || !ENTRY_ID.test(entry.id)) refuse("Invalid journal entry")
    const first = seen.get(entry.id)
    if (first !== undefined) {
      if (first.primaryKey !== entry.primaryKey || first.payload !== entry.payload) refuse("Conflicting journal IDs")
      continue
    }
    seen.set(entry.id, entry)
    const { key, value } = mutationOf(entry)
    if (value === null && key.startsWith("profile/")) retired.add(key.slice("profile/".length))
  }
  return retired
}

export interface Replica {
  /** Absent before this device's first exchange. */
  readonly previous: Checkpoint | undefined
  /** Of every device, this one included. */
  readonly remote: ReadonlyArray<Entry>
}

interface Reconciled {
  readonly entries: ReadonlyArray<Entry>
  readonly changes: ReadonlyArray<Mutation>
}

const sortedBy = (entries: Iterable<Entry>, field: "id" | "primaryKey") =>
  [...entries].sort((a, b) => (a[field] < b[field] ? -1 : 1))

/** For each key the newest entry wins, wherever it was written. */
export const reconcile = ({ previous, remote }: Replica, local: ReadonlyArray<Item>, now: number): Reconciled => {
  const known = [...(previous?.entries ?? []), ...remote]
  const retired = check(known)
  const heads = new Map(sortedBy(known, "id").map((entry) => [entry.primaryKey, entry]))
  for (const mutation of editsSince(previous?.applied, local, heads, retired)) {
    const head = heads.get(mutation.key)
    // Or a device whose clock is behind could never change what another one wrote.
    const id = idAt(Math.max(now, head === undefined ? 0 : timeOf(head) + 1))
    heads.set(mutation.key, { id, event: EVENT, primaryKey: mutation.key, payload: canonical(mutation) })
  }
  return { entries: sortedBy(heads.values(), "id"), changes: sortedBy(heads.values(), "primaryKey").map(mutationOf) }
}
