/*
 * Turns a profile's saved sidebar entries back into live tab records, and reads its closed tabs
 * from storage. The saved tabs go to `addAll` in one batch, and the records it gives back are
 * paired with their entries by position alone, so the order must hold from end to end. From those
 * pairs come the groups, written to the shared `places.groups`, and the splits, which go to the
 * profile in a single "Restore" dispatch.
 */
import type { ClosedTab } from "@ferrune/browser-state"
import {
  isSavedTab,
  MAX_SPLIT_TABS,
  normalSizes,
  type PinnedTree,
  type RestoredTab,
  type SavedFolder,
  type SavedTab,
  type SavedTabs,
  type Split,
  type SplitId,
  type TabGroup,
  type TabId,
  treeOfSaved,
  trimHistory,
} from "@ferrune/protocol"
import { Effect } from "effect"
import type { ProfileRecord, TabRecord } from "../state/records.ts"
import { loadSaved } from "../storage/saved-file.ts"
import { savedClosedTabs } from "../storage/saved-tabs.ts"
import type { Storage } from "../storage/storage.ts"
import type { Tabs } from "../tabs.ts"

export type RestoredPlaces = Pick<Tabs, "addAll" | "groups">

/**
 * Rebuilds splits from the pane that each tab remembers. Favorites and grouped tabs are passed
 * over, and a split left with a single pane is dropped, though its tab still comes back on its
 * own.
 */
const gatherSplits = (tabs: ReadonlyArray<readonly [TabId, SavedTab]>): ReadonlyArray<Split> => {
  const gathered = new Map<SplitId, Array<{ readonly tab: TabId; readonly size: number }>>()
  for (const [tab, { split, zone, group }] of tabs) {
    if (split === undefined || zone === "Favorite" || group !== undefined) continue
    const panes = gathered.get(split.id) ?? []
    gathered.set(split.id, panes)
    // Panes past the limit are left out of the split, in saved order; their tabs stay.
    if (panes.length < MAX_SPLIT_TABS) panes.push({ tab, size: split.size })
  }
  return [...gathered]
    .filter(([, panes]) => panes.length > 1)
    .map(([id, panes]) => ({
      id,
      tabs: panes.map(({ tab }) => tab),
      sizes: normalSizes(
        panes.map(({ size }) => size),
        panes.length,
      ),
    }))
}

/** A group may hold tabs of several profiles. */
const withRestoredGroups = (
  groups: ReadonlyArray<TabGroup>,
  tabs: ReadonlyArray<readonly [TabId, SavedTab]>,
): ReadonlyArray<TabGroup> => {
  // Starts from the groups already there, so a group that another profile restored first keeps its
  // name and color and gains these tabs at its end.
  const all = new Map(groups.map((group) => [group.id, group]))
  for (const [tab, { zone, group }] of tabs) {
    if (zone !== "Today" || group === undefined) continue
    const { id, name, color, collapsed } = group
    const known = all.get(id) ?? { id, name, color, collapsed, tabs: [] }
    all.set(id, { ...known, tabs: [...known.tabs, tab] })
  }
  return [...all.values()]
}

/**
 * Folders pass through as they are, and each saved tab takes the next record. The iterator
 * advances on tabs only, so `tabs` must follow the order of the tabs in `entries`.
 */
const treeOf = (entries: SavedTabs, tabs: ReadonlyArray<TabRecord>): PinnedTree => {
  const made = tabs.values()
  return treeOfSaved(
    entries.flatMap((entry): SavedFolder | RestoredTab | [] => {
      if (!isSavedTab(entry)) return entry
      const tab = made.next().value
      return tab === undefined ? [] : { kind: "Tab", id: tab.id, zone: entry.zone, folder: entry.folder }
    }),
  )
}

/** Brings the saved tabs back, asleep. */
export const restoreTabs = (
  profile: ProfileRecord,
  entries: SavedTabs,
  closed: ReadonlyArray<ClosedTab>,
  places: RestoredPlaces,
): void => {
  const saved = entries.filter(isSavedTab)
  // `addAll` calls back for the tree because the tree needs the ids of the records, which exist
  // only once they are made.
  const made = places.addAll(profile, saved, (tabs) => treeOf(entries, tabs)).values()
  const tabs = saved.flatMap((entry): ReadonlyArray<readonly [TabId, SavedTab]> => {
    const tab = made.next().value
    if (tab === undefined) return []
    tab.syncId = entry.syncId
    tab.lastShown = entry.lastShown ?? tab.lastShown
    tab.history = (entry.history && trimHistory(entry.history)) ?? null
    return [[tab.id, entry]]
  })
  places.groups = withRestoredGroups(places.groups, tabs)
  // The entry marked active, or else the first tab. It counts only when the profile has no active
  // tab yet, since `profile.activeTabId` goes first in the dispatch below.
  const active = tabs.find(([, entry]) => entry.active) ?? tabs[0]
  profile.dispatch({
    _tag: "Restore",
    state: { splits: gatherSplits(tabs), closed, activeTabId: profile.activeTabId ?? active?.[0] ?? null },
  })
}

export const loadClosedTabs = Effect.fnUntraced(function* (storage: Pick<Storage["Service"], "load">, dir: string) {
  const saved = yield* loadSaved(storage, dir, savedClosedTabs)
  return saved.map(
    ({ url, zone, index, title = "", favicon = null, history }): ClosedTab => ({
      url,
      zone,
      index,
      title,
      favicon,
      history: history ?? null,
    }),
  )
})
