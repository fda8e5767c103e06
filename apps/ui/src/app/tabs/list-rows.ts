import { type Split, type SplitId, splitOf, type Tab } from "@ferrune/protocol"

/** A tab and its position among all items of its list. */
export type ListedTab = { readonly tab: Tab; readonly index: number }

/** One row: a tab, or the tabs that share a split. */
export type ListRow = {
  readonly first: Tab
  readonly partners: ReadonlyArray<Tab>
  readonly index: number
}

const NO_PARTNERS: ReadonlyArray<Tab> = []

/**
 * Makes the rows of a list, tab by tab. A split whose tabs are all in the list is one row, where the first of them
 * is met; one that lies in several lists falls apart into ordinary rows.
 */
export const rowLister = (list: ReadonlyArray<Tab>, splits: ReadonlyArray<Split>) => {
  const byId = splits.length === 0 ? undefined : new Map(list.map((tab) => [tab.id, tab]))
  const whole = splits.filter(({ tabs }) => tabs.length > 1 && tabs.every((id) => byId?.has(id)))
  const listed = new Set<SplitId>()
  return ({ tab, index }: ListedTab): ListRow | null => {
    const split = splitOf(whole, tab.id)
    if (split === undefined) return { first: tab, partners: NO_PARTNERS, index }
    if (listed.has(split.id)) return null
    listed.add(split.id)
    const [first = tab, ...partners] = split.tabs.flatMap((id) => byId?.get(id) ?? [])
    return { first, partners, index }
  }
}

export const rowSize = ({ partners }: ListRow): number => partners.length + 1
