/*
 * Keeps a bounded list of log entries for each extension, numbered by one shared counter, so that
 * a reader can pass the last number it saw and get only what came later.
 */
import type { ExtensionLog } from "@ferrune/engine"

const MOST_KEPT = 2_000
const MOST_CHARACTERS = 4_000

/** What the extensions of a partition last logged, for their developers. */
export class ExtensionLogs {
  readonly #logs = new Map<string, Array<ExtensionLog>>()
  #lastSequence = 0

  add(id: string, entry: Omit<ExtensionLog, "sequence" | "time">): void {
    const logs = this.#logs.get(id) ?? []
    this.#logs.set(id, logs)
    const { message } = entry
    const cut = message.length > MOST_CHARACTERS ? `${message.slice(0, MOST_CHARACTERS)}…` : message
    logs.push({ ...entry, message: cut, sequence: ++this.#lastSequence, time: Date.now() })
    // Each call adds one entry, so removing one is enough to hold the limit.
    if (logs.length > MOST_KEPT) logs.shift()
  }

  since(id: string, after: number): ReadonlyArray<ExtensionLog> {
    return this.#logs.get(id)?.filter(({ sequence }) => sequence > after) ?? []
  }
}
