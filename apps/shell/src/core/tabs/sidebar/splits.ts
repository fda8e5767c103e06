/*
 * Puts tabs side by side in the shown profile and handles the drag that leads there. beginDrag
 * opens the SplitDrop overlay, and splitWith closes it through endDrag before it changes the
 * arrangement. The splits themselves live in the profile's record and change through arrange and
 * dispatch.
 */
import { randomUUID } from "node:crypto"
import { MAX_SPLIT_TABS, SplitId, type SplitSide, splitOf, type TabId } from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import type { ProfileRecord } from "../../state/records.ts"

export const makeSplits = (browser: Cores) => {
  const zoneOf = (id: string) => browser.profiles.shown.order.find((row) => row.id === id)?.zone

  const endDrag = () => {
    if (browser.overlays.shown?._tag !== "SplitDrop") return
    // Without an exit: the dragged tab has landed or is back in its place.
    browser.overlays.replace(null)
    browser.window.layout()
    browser.permissions.showNext()
    browser.window.publish()
  }

  const splitWith = (id: TabId, side: SplitSide) => {
    endDrag()
    const splitId = SplitId.make(randomUUID())
    // The tab is selected only if the arrangement took place; a refused split leaves the active
    // tab as it is.
    if (browser.tabs.arrange(browser.profiles.shown, { _tag: "Split", id, side, splitId })) browser.tabs.select(id)
  }

  const splitWithNew = (input: string) => {
    if (browser.tabs.openedElsewhere(input)) return
    const url = browser.tabs.resolve(input)
    const profile = browser.profiles.shown
    const anchor = profile.activeTabId
    const zone = anchor === null ? undefined : zoneOf(anchor)
    // A tab outside any split counts as one pane.
    const isFull = (splitOf(profile.splits, anchor)?.tabs.length ?? 1) >= MAX_SPLIT_TABS
    const isAlone = zone === undefined || zone === "Favorite" || isFull
    // A tab that will share the window is added in the zone of the active tab, and splitWith then
    // joins and selects it. Otherwise it opens in Today by itself.
    const tab = isAlone ? browser.tabs.open(profile, url, true, "Today") : browser.tabs.add(profile, zone, { url })
    tab.unsaid = browser.tabs.unsaid(input)
    if (!isAlone) splitWith(tab.id, "Right")
  }

  const beginDrag = (id: TabId) => {
    const shown = browser.tabs.shown()
    const [first] = shown
    if (first === undefined || browser.overlays.shown !== null || browser.tabs.fullScreenTab !== null) return
    // The sole tab on screen has nothing to stand beside, but with two or more shown, even the
    // first may be dragged.
    if (browser.tabs.get(id)?.profile !== browser.profiles.shown || (first.id === id && shown.length === 1)) return
    if (zoneOf(id) === "Favorite" || zoneOf(first.id) === "Favorite") return
    // The drag goes on in the sidebar.
    browser.overlays.open({ _tag: "SplitDrop", tab: id }, false)
  }

  return {
    splitWith,
    splitWithNew,
    beginDrag,
    endDrag,

    separateSplit: (owner: ProfileRecord, id: SplitId) => {
      owner.dispatch({ _tag: "Separate", id })
      if (owner === browser.profiles.shown) browser.window.showTabs()
      browser.window.publish()
    },

    resizeSplit: (id: SplitId, sizes: ReadonlyArray<number>) => {
      // The caller names no profile, so each one gets the action. Split ids are random UUIDs, so
      // the id fits one split.
      for (const owner of browser.profiles.all) owner.dispatch({ _tag: "Resize", id, sizes })
      browser.window.layout()
      browser.window.publish()
    },
  }
}
