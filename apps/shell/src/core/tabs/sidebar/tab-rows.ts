import { describe, type PlacedTab, type Tab, type TabId } from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import type { ProfileRecord, TabRecord } from "../../state/records.ts"
import { live, nameOf, urlOf } from "../browser-model.ts"

const canStep = ({ history }: TabRecord, step: 1 | -1) => history?.entries[history.index + step] !== undefined

const sameRow = (one: Tab, other: Tab) => {
  for (const name in one) if (one[name as keyof Tab] !== other[name as keyof Tab]) return false
  return true
}

const sameItems = <Item>(one: ReadonlyArray<Item>, other: ReadonlyArray<Item>) =>
  one.length === other.length && one.every((item, index) => item === other[index])

/**
 * The published rows of the tabs. A row, and a whole list, stays the same object until something in it changes: that is
 * what makes a push cheap in a window with a thousand tabs.
 */
export const makeTabRows = (browser: Cores) => {
  const rows = new WeakMap<TabRecord, Tab>()
  const lists = new WeakMap<ProfileRecord, ReadonlyArray<Tab>>()

  const isUntrusted = (url: string, { untrustedHosts } = browser.permissions) =>
    untrustedHosts.size > 0 && /^https:\/\//i.test(url) && untrustedHosts.has(URL.parse(url)?.host ?? "")

  // One plain literal: spreading parts of it costs more than all the rest.
  const rowOf = ({ id, zone }: PlacedTab, tab: TabRecord, folder: Tab["folder"]): Tab => {
    const page = live(tab)
    // Else a page could show what it likes under any address that never answers.
    const url = page?.isOpeners?.() ? "about:blank" : urlOf(tab)
    const { pictures } = browser
    const favicon = pictures.iconUrl(tab.favicon, tab.profile, url)
    return {
      id,
      url,
      title: tab.title,
      zone,
      folder,
      favicon,
      tint: zone === "Favorite" ? pictures.tintOf(favicon) : null,
      color: tab.color,
      loading: page?.isLoading() ?? false,
      canGoBack: page?.canGoBack() ?? canStep(tab, -1),
      canGoForward: page?.canGoForward() ?? canStep(tab, 1),
      audible: page?.isAudible() ?? false,
      muted: page?.isMuted() ?? false,
      problem: tab.problem,
      waking: tab.waking !== null,
      asleep: page === undefined,
      snapshot: tab.waking?.snapshot ?? null,
      certificateError: isUntrusted(url),
      name: nameOf(tab, zone),
    }
  }

  const keptRow = (placed: PlacedTab, folders: ReadonlyMap<TabId, Tab["folder"]>): Tab | undefined => {
    const tab = browser.tabs.get(placed.id)
    if (tab === undefined) return undefined
    const row = rowOf(placed, tab, folders.get(placed.id) ?? null)
    const kept = rows.get(tab)
    if (kept !== undefined && sameRow(kept, row)) return kept
    rows.set(tab, row)
    return row
  }

  return {
    rowsOf: (profile: ProfileRecord): ReadonlyArray<Tab> => {
      const { folderOfTab } = describe(profile.pinnedTree, profile.id)
      const list = profile.order.map((placed) => keptRow(placed, folderOfTab)).filter((row) => row !== undefined)
      const kept = lists.get(profile)
      if (kept !== undefined && sameItems(kept, list)) return kept
      lists.set(profile, list)
      return list
    },
  }
}
