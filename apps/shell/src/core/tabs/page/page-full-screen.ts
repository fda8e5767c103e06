/*
 * Gives one tab's page the whole screen and takes it back, with the tab's id in
 * browser.tabs.fullScreenTab marking who has it. Leaving does nothing for any other tab. isForPage
 * carries over from entering to leaving whether entering switched the window to full screen.
 */
import type { View } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import type { TabRecord } from "../../state/records.ts"

export const PAGE_RADIUS = 10

export const makePageFullScreen = (browser: Cores) => {
  /** The window fills the screen for the page alone. */
  let isForPage = false

  return {
    enterPageFullScreen: (tab: TabRecord, view: View) => {
      if (browser.window.tearingDown() || !browser.tabs.isShown(tab.id)) return
      browser.tabs.fullScreenTab = tab.id
      view.setBorderRadius(0)
      if (!browser.window.host.isFullScreen()) {
        isForPage = true
        browser.window.host.setFullScreen(true)
      }
      browser.window.layout()
    },

    leavePageFullScreen: (id: TabId) => {
      if (browser.tabs.fullScreenTab !== id) return
      browser.tabs.fullScreenTab = null
      if (browser.window.tearingDown()) return
      browser.tabs.get(id)?.view?.setBorderRadius(PAGE_RADIUS)
      // Read before the reset, so that a window already full screen when the page asked stays full
      // screen afterwards.
      const ours = isForPage
      isForPage = false
      if (ours && browser.window.host.isFullScreen()) browser.window.host.setFullScreen(false)
      browser.window.layout()
    },
  }
}
