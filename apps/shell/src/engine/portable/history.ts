import type { HistoryEntry, PageHistory } from "@ferrune/engine"

/** A page's own list of where it has been, kept from what it tells: the engine's isn't read back. */
export interface HistoryList {
  readonly current: () => PageHistory
  readonly url: () => string
  readonly title: () => string
  /** The entry that the next navigation revisits; nothing lets it make a new one. */
  readonly aimAt: (index: number | undefined) => void
  readonly replace: (history: PageHistory) => void
  /** Keeps the shown address alone. */
  readonly forget: () => void
  readonly commit: (url: string) => void
  /** The shown entry has another address now. */
  readonly rewrite: (url: string) => void
  readonly name: (title: string) => void
}

export const makeHistoryList = (): HistoryList => {
  let entries: ReadonlyArray<HistoryEntry> = []
  let index = -1
  let target: number | undefined
  /** What the page shows, which the list only has once it is committed. */
  let shown: HistoryEntry = { url: "", title: "" }

  const describe = (changes: Partial<HistoryEntry>) => {
    shown = { ...shown, ...changes }
    const entry = entries[index]
    if (entry) entries = entries.with(index, { ...entry, ...changes })
  }

  return {
    current: () => ({ entries, index }),
    url: () => shown.url,
    title: () => shown.title,
    aimAt: (next) => {
      target = next
    },
    replace: (history) => {
      ;({ entries, index } = history)
      target = undefined
    },
    forget: () => {
      entries = shown.url === "" ? [] : [shown]
      index = entries.length - 1
      target = undefined
    },
    commit: (url) => {
      shown = { url, title: "" }
      if (target === undefined) {
        entries = [...entries.slice(0, index + 1), shown]
        index = entries.length - 1
      } else {
        entries = entries.with(target, shown)
        index = target
      }
      target = undefined
    },
    rewrite: (url) => describe({ url }),
    name: (title) => describe({ title }),
  }
}
