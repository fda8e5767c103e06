import type { Till } from "../till.ts"

const KEEP_MS = 14 * 24 * 60 * 60 * 1000

interface Entry {
  readonly at: string
}

/** What only the till knows, by name. It outlives the page for two weeks, where the browser stores anything. */
export const keptEntries = <Kept extends Entry>(list: string) => {
  type Entries = Readonly<Record<string, Kept>>
  const keyOf = ({ settings }: Till): string => `pos:${list}:${settings.shopKey}`

  const all = (till: Till): Entries => {
    try {
      const stored: unknown = JSON.parse(till.environment.window.localStorage.getItem(keyOf(till)) ?? "{}")
      return typeof stored === "object" && stored !== null && !Array.isArray(stored) ? (stored as Entries) : {}
    } catch {
      return {}
    }
  }

  const write = (till: Till, entries: Entries): void => {
    try {
      till.environment.window.localStorage.setItem(keyOf(till), JSON.stringify(entries))
    } catch {
      // Without storage the till goes on without them.
    }
  }

  const keep = (till: Till, name: string, entry: Omit<Kept, "at">): void => {
    const now = Date.now()
    const young = Object.entries(all(till)).filter(([, one]) => now - new Date(one?.at ?? "").getTime() < KEEP_MS)
    write(till, { ...Object.fromEntries(young), [name]: { at: new Date(now).toISOString(), ...entry } as Kept })
  }

  /** Removes an entry and answers it. */
  const take = (till: Till, name: string): Kept | undefined => {
    const { [name]: taken, ...others } = all(till)
    if (taken !== undefined) write(till, others)
    return taken
  }

  return { all, keep, take }
}
