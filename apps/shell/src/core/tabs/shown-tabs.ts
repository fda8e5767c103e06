import { shownIdsOf } from "@ferrune/browser-state"
import { TabId } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import type { TabRecord } from "../state/records.ts"
import { live } from "./browser-model.ts"

export const makeShownTabs = (browser: Cores) => {
  /** The tab that actions mean: of those on screen, the one with the keyboard. */
  const active = (): TabRecord | undefined => browser.tabs.get(browser.profiles.shown.activeTabId ?? TabId.make(""))

  return {
    active,
    /** Of the active tab, unless it sleeps. */
    activePage: () => {
      const tab = active()
      return tab && live(tab)
    },
    /** The tabs on screen, from left to right. */
    shown: (): ReadonlyArray<TabRecord> =>
      shownIdsOf(browser.profiles.shown).flatMap((id) => browser.tabs.get(id) ?? []),
    /** The interface shows a picture of the tab's page to draw on, or none any more. */
    editCapture: (id: TabId | null) => {
      browser.tabs.editingCapture = id
      browser.window.layout()
    },
    isShown: (id: TabId): boolean => shownIdsOf(browser.profiles.shown).includes(id),
    /** The tabs that each profile shows, or would show if it were the shown one. */
    current: (): ReadonlySet<TabId> => new Set(browser.profiles.all.flatMap(shownIdsOf)),
  }
}
