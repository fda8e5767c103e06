/*
 * Supplies the handlers for opening, stepping through, closing, clearing and splitting tabs.
 * Handlers that depend on a profile read the shown one when they run, so nothing here goes stale
 * when the user changes profile. Changes are passed on to the tab core, while commands that need
 * more input open the palette in the matching mode.
 */
import { clearedToday, WEB_STORE_URL } from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import { originOf } from "../../profiles/site-permissions.ts"
import { type Handlers, onPage } from "./handlers.ts"
import { makeZoneToggle } from "./zone-toggle.ts"

/** Opening, choosing, keeping and closing tabs. */
export const tabActions = (browser: Cores) => {
  const toggleActiveZone = makeZoneToggle(browser)

  const openTab = (url: string) => void browser.tabs.open(browser.profiles.shown, url, true, "Today")

  // Wraps at both ends. With three tabs, going on from index 2 gives 3 % 3 = 0, and going back
  // from 0 gives -1, which `at` reads as the last tab.
  const cycle = (step: 1 | -1) => {
    const { order, activeTabId } = browser.profiles.shown
    const at = order.findIndex(({ id }) => id === activeTabId)
    const next = order.at((at + step) % order.length)
    // Without an active tab the index is -1, and a step forward would land on the first tab, so
    // nothing is selected then.
    if (at !== -1 && next) browser.tabs.select(next.id)
  }

  return {
    NewTab: () => browser.overlays.openPalette("NewTab"),
    OpenLocation: () => browser.overlays.openPalette("CurrentTab"),
    CloseTab: (_, reopenable) => {
      const { activeTabId } = browser.profiles.shown
      if (activeTabId !== null) browser.tabs.closeAsking(activeTabId, reopenable)
    },
    ReopenClosedTab: () => browser.tabs.reopenClosed(),
    DuplicateTab: onPage((page) => openTab(page.url())),
    OpenInTab: () => void browser.window.peekToTab(),
    ViewSource: onPage((page) => {
      // A page whose URL yields no origin gets no source tab.
      if (originOf(page.url()) !== null) openTab(`view-source:${page.url()}`)
    }),
    NextTab: () => cycle(1),
    PreviousTab: () => cycle(-1),
    TogglePin: () => toggleActiveZone("Pinned"),
    ToggleFavorite: () => toggleActiveZone("Favorite"),
    ClearToday: (_, reopenable) => {
      const profile = browser.profiles.shown
      const cleared = clearedToday(profile.order, profile.splits, profile.activeTabId)
      browser.tabs.archive(
        profile,
        cleared.map(({ id }) => id),
        "Cleared",
        reopenable,
      )
    },
    AddExtension: () => openTab(WEB_STORE_URL),
    SplitView: () => browser.overlays.openPalette("Split"),
    SeparateSplit: () => {
      const profile = browser.profiles.shown
      const split = profile.splits.find(
        ({ tabs }) => profile.activeTabId !== null && tabs.includes(profile.activeTabId),
      )
      if (split) browser.tabs.separateSplit(profile, split.id)
    },
  } satisfies Partial<Handlers>
}
