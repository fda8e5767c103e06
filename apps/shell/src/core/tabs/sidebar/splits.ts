import { randomUUID } from "node:crypto"
import { MAX_SPLIT_TABS, SplitId, splitOf } from "@ferrune/protocol"
import type { BrowserContext } from "../../context.ts"
import type { SidebarOperations } from "../../operations.ts"
import { shownTabs } from "../shown-tabs.ts"

type Splits = Pick<
  SidebarOperations,
  "splitWithTab" | "splitWithNewTab" | "separateSplit" | "resizeSplit" | "beginTabDrag" | "endTabDrag"
>

export const makeSplits = (browser: BrowserContext): Splits => {
  const zoneOf = (id: string) => browser.profile.order.find((row) => row.id === id)?.zone

  const endTabDrag = () => {
    if (browser.overlays.shown?._tag !== "SplitDrop") return
    // Without an exit: the dragged tab has landed or is back in its place.
    browser.overlays.replace(null)
    browser.layout()
    browser.permissions.showNext()
    browser.publish()
  }

  const splitWithTab: Splits["splitWithTab"] = (id, side) => {
    endTabDrag()
    const splitId = SplitId.make(randomUUID())
    if (browser.arrange(browser.profile, { _tag: "Split", id, side, splitId })) browser.select(id)
  }

  const splitWithNewTab = (input: string) => {
    if (browser.openedElsewhere(input)) return
    const url = browser.resolve(input)
    const { profile } = browser
    const anchor = profile.activeTabId
    const zone = anchor === null ? undefined : zoneOf(anchor)
    const isFull = (splitOf(profile.splits, anchor)?.tabs.length ?? 1) >= MAX_SPLIT_TABS
    if (zone === undefined || zone === "Favorite" || isFull) browser.openTab(profile, url, true, "Today")
    else splitWithTab(browser.addTab(profile, zone, { url }).id, "Right")
  }

  const beginTabDrag: Splits["beginTabDrag"] = (id) => {
    const shown = shownTabs(browser)
    const [first] = shown
    if (first === undefined || browser.overlays.shown !== null || browser.fullScreenTab !== null) return
    if (browser.tabs.get(id)?.profile !== browser.profile || (first.id === id && shown.length === 1)) return
    if (zoneOf(id) === "Favorite" || zoneOf(first.id) === "Favorite") return
    // The drag goes on in the sidebar.
    browser.overlays.open({ _tag: "SplitDrop", tab: id }, false)
  }

  return {
    splitWithTab,
    splitWithNewTab,
    beginTabDrag,
    endTabDrag,

    separateSplit: (owner, id) => {
      owner.dispatch({ _tag: "Separate", id })
      if (owner === browser.profile) browser.showTabs()
      browser.publish()
    },

    resizeSplit: (id, sizes) => {
      for (const owner of browser.profiles) owner.dispatch({ _tag: "Resize", id, sizes })
      browser.layout()
      browser.publish()
    },
  }
}
