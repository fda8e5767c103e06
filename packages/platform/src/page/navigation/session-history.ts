import type { HistoryEntry, PageHistory } from "@ferrune/engine"

interface LiveEntry extends HistoryEntry {
  /** Chromium's own number; 0 before it loaded the entry. */
  readonly id: number
}

export interface LiveHistory {
  readonly entries: ReadonlyArray<LiveEntry>
  readonly index: number
}

/** One step through the history: within what Chromium holds, or to an entry that it has to load anew. */
export type Step =
  { readonly _tag: "Live"; readonly entry: LiveEntry } | { readonly _tag: "Kept"; readonly entry: HistoryEntry }

const GUESSED = -1
const NOTHING: LiveHistory = { entries: [], index: 0 }

/**
 * A page's navigation history, readable at once. Chromium can't take over a saved history, so the restored entries are
 * kept here, around the few that it really holds, and are loaded when the user goes there.
 */
export class SessionHistory {
  #before: ReadonlyArray<HistoryEntry> = []
  #live: LiveHistory = NOTHING
  #after: ReadonlyArray<HistoryEntry> = []

  get all(): PageHistory {
    const live = this.#live.entries.map(({ url, title, state }) => (state ? { url, title, state } : { url, title }))
    return { entries: [...this.#before, ...live, ...this.#after], index: this.#before.length + this.#live.index }
  }

  get current(): LiveEntry | undefined {
    return this.#live.entries[this.#live.index]
  }

  /** Whether Chromium has yet to confirm an entry. */
  get isGuessed(): boolean {
    return this.#live.entries.some(({ id }) => id === GUESSED)
  }

  /** Whether there is more than Chromium holds. */
  get isLonger(): boolean {
    return this.#before.length + this.#after.length > 0
  }

  restore({ entries, index }: PageHistory): void {
    const at = Math.min(Math.max(0, Math.trunc(index)), entries.length - 1)
    const current = entries[at]
    this.#before = entries.slice(0, Math.max(0, at))
    this.#live = current ? { entries: [{ id: 0, ...current }], index: 0 } : NOTHING
    this.#after = entries.slice(at + 1)
  }

  /** A guess at what Chromium holds now, good until it has said so itself. */
  arrive(url: string, isNew: boolean): void {
    const { entries, index } = this.#live
    if (entries[index]?.url === url) return
    if (isNew) {
      this.#live = { entries: [...entries.slice(0, index + 1), { id: GUESSED, url, title: "" }], index: index + 1 }
      this.#after = []
      return
    }
    const near = [index - 1, index + 1, ...entries.keys()].find((at) => entries[at]?.url === url)
    if (near !== undefined) this.#live = { entries, index: near }
  }

  /** Takes over what Chromium holds now. A new document cuts off whatever lay ahead, as everywhere. */
  update(live: LiveHistory): void {
    const left = this.current
    const isNew = left?.id !== GUESSED && !this.#live.entries.some(({ id }) => id === live.entries[live.index]?.id)
    if (isNew && live.entries.slice(0, live.index).some(({ id }) => id === left?.id)) this.#after = []
    const states = new Map(this.#live.entries.map(({ id, state }) => [id, state]))
    const guessed = (url: string) => this.#live.entries.find((entry) => entry.id === GUESSED && entry.url === url)
    const entries = live.entries.map((entry) => ({
      ...entry,
      state: states.has(entry.id) ? states.get(entry.id) : guessed(entry.url)?.state,
    }))
    this.#live = { entries, index: live.index }
  }

  /** Chromium's own list begins anew, with the first page of a fresh frame. */
  replaceLive(url: string): void {
    this.#live = { entries: [{ id: GUESSED, url, title: "" }], index: 0 }
  }

  /** What became known of the current entry. */
  describe(change: { readonly title?: string; readonly state?: string | undefined }): void {
    const { entries, index } = this.#live
    this.#live = { entries: entries.map((entry, at) => (at === index ? { ...entry, ...change } : entry)), index }
  }

  step(delta: number): Step | undefined {
    const { entries, index } = this.all
    const live = this.#live.entries[this.#live.index + delta]
    if (live) return { _tag: "Live", entry: live }
    const kept = entries[index + delta]
    return kept && { _tag: "Kept", entry: kept }
  }

  /** A kept entry was reached: it becomes the current one, with everything else kept around it. */
  reach(delta: number): void {
    const { entries, index } = this.all
    this.restore({ entries, index: index + delta })
  }

  /** The current entry is left for a new document before Chromium ever loaded it. */
  leaveUnloaded(): void {
    const { entries, index } = this.all
    if (this.current?.id !== 0) return
    this.#before = entries.slice(0, index + 1)
    this.#live = NOTHING
    this.#after = []
  }

  /** Forgets every entry but the current one. */
  forget(): void {
    const { entries, index } = this.#live
    const current = entries[index]
    this.#before = []
    this.#after = []
    this.#live = current ? { entries: [current], index: 0 } : NOTHING
  }
}
