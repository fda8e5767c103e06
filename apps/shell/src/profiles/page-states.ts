import { historyOf, titleOf, urlOf } from "../browser/browser-model.ts"
import type { ProfileRecord, TabRecord } from "../browser/records.ts"
import { type SavedPageState, savedPageStates } from "../storage/saved-tabs.ts"
import type { SidebarTabs } from "./sidebar-text.ts"

/** A tab has no name that outlasts the run: it is known by its address, and by how many tabs before it have the same. */
const placesOf = ({ order }: ProfileRecord, tabs: SidebarTabs["tabs"]) => {
  const counts = new Map<string, number>()
  return order.flatMap(({ id }) => {
    const tab = tabs.get(id)
    if (tab === undefined) return []
    const url = urlOf(tab)
    const twins = counts.get(url) ?? 0
    counts.set(url, twins + 1)
    return [{ tab, url, twins }]
  })
}

/** The text of `page-states.json`: where each tab's present page is scrolled to, and what is filled in there. */
export const pageStatesText = (profile: ProfileRecord, { tabs }: SidebarTabs): string =>
  savedPageStates.write(
    placesOf(profile, tabs).flatMap(({ tab, url, twins }) => {
      const history = historyOf(tab)
      const entry = history?.entries[history.index]
      return entry?.state && entry.url === url ? [{ url, twins, state: entry.state }] : []
    }),
  )

const giveState = (tab: TabRecord, state: string): void => {
  const { entries, index } = tab.history ?? { entries: [{ url: tab.url, title: titleOf(tab) }], index: 0 }
  tab.history = { entries: entries.map((entry, at) => (at === index ? { ...entry, state } : entry)), index }
}

/** For tabs that were just restored, and still sleep. */
export const restorePageStates = (
  profile: ProfileRecord,
  saved: ReadonlyArray<SavedPageState>,
  { tabs }: SidebarTabs,
): void => {
  const states = new Map(saved.map(({ url, twins, state }) => [`${twins} ${url}`, state]))
  for (const { tab, url, twins } of placesOf(profile, tabs)) {
    const state = states.get(`${twins} ${url}`)
    if (state !== undefined && tab.view === null) giveState(tab, state)
  }
}
