/*
 * Keeps a browsing history as a list that is copied and not changed in place, with the address as
 * an entry's key. A visit enters at the front through recordVisit, describeVisit fills in its
 * title or icon afterwards, and mergeHistory joins in imported entries. Both recordVisit and
 * mergeHistory cut the list to MAX_HISTORY entries from the front, so the oldest drop out.
 */
import { Schema } from "effect"

export const HistoryEntry = Schema.Struct({
  url: Schema.String,
  title: Schema.String,
  favicon: Schema.NullOr(Schema.String),
  lastVisit: Schema.Finite,
  visits: Schema.optionalKey(Schema.Int),
})
export type HistoryEntry = typeof HistoryEntry.Type

/** Newest visit first, each address once. */
export const History = Schema.Array(HistoryEntry)
export type History = typeof History.Type

export const MAX_HISTORY = 1000

export interface VisitedPage {
  readonly url: string
  readonly title: string
  readonly favicon?: string | null | undefined
  /** It goes on from a visit to its site that was counted, and its user did nothing since. */
  readonly isAgain?: boolean
}

export const isRemembered = (url: string): boolean => /^https?:\/\//i.test(url)

/**
 * An entry without a count stands for one visit, while a stored 0 stays 0.
 */
const visitsOf = (entry: HistoryEntry | undefined) => (entry ? (entry.visits ?? 1) : 0)

/**
 * Puts the visit at the front. `replacing` is the address that an in-page navigation rewrote: its entry becomes this one, or
 * hands its visit on to the one that is there.
 */
export const recordVisit = (history: History, page: VisitedPage, at: number, replacing?: string): History => {
  if (!isRemembered(page.url)) return history
  const known = history.find((entry) => entry.url === page.url)
  const replaced = history.find((entry) => entry.url === replacing)
  const earlier = known ?? replaced
  // With A at 3 visits, rewriting A to an unknown B keeps 3, as the entry only changes its
  // address; if B is there with 5, it takes over A's visit and gets 6. A page with `isAgain` that
  // replaces nothing adds no visit, so a new entry starts at 0.
  const isCounted = (!page.isAgain || visitsOf(replaced) > 0) && (earlier === undefined || earlier !== replaced)
  const visit: HistoryEntry = {
    url: page.url,
    title: page.title || (earlier?.title ?? ""),
    favicon: page.favicon || (earlier?.favicon ?? null),
    lastVisit: at,
    visits: visitsOf(earlier) + (isCounted ? 1 : 0),
  }
  const others = history.filter((entry) => entry.url !== page.url && entry.url !== replacing)
  return [visit, ...others.slice(0, MAX_HISTORY - 1)]
}

export const describeVisit = (history: History, page: VisitedPage): History => {
  const index = history.findIndex((entry) => entry.url === page.url)
  const entry = history[index]
  if (entry === undefined) return history
  const title = page.title || entry.title
  const favicon = page.favicon || entry.favicon
  // The same array comes back when nothing changed, and neither the place nor the visit's time is
  // touched.
  return title === entry.title && favicon === entry.favicon
    ? history
    : history.with(index, { ...entry, title, favicon })
}

/**
 * Takes the larger count and not the sum, so importing the same history twice doesn't inflate it.
 */
const mergedEntry = (known: HistoryEntry, imported: HistoryEntry): HistoryEntry => ({
  ...known,
  title: known.title || imported.title,
  lastVisit: Math.max(known.lastVisit, imported.lastVisit),
  visits: Math.max(visitsOf(known), visitsOf(imported)),
})

export const mergeHistory = (history: History, imported: ReadonlyArray<HistoryEntry>): History => {
  const entries = new Map(history.map((entry) => [entry.url, entry]))
  for (const entry of imported) {
    if (!isRemembered(entry.url)) continue
    const known = entries.get(entry.url)
    // Setting the entry here also merges an address that occurs twice within the import.
    entries.set(entry.url, known === undefined ? entry : mergedEntry(known, entry))
  }
  return [...entries.values()].sort((a, b) => b.lastVisit - a.lastVisit).slice(0, MAX_HISTORY)
}
