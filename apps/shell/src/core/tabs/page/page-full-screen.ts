import type { BrowserContext } from "../../context.ts"
import type { TabOperations } from "../../operations.ts"
import { isShown } from "../shown-tabs.ts"

export const PAGE_RADIUS = 10

type PageFullScreen = Pick<TabOperations, "enterPageFullScreen" | "leavePageFullScreen">

export const makePageFullScreen = (browser: BrowserContext): PageFullScreen => ({
  enterPageFullScreen: (tab, view) => {
    if (browser.tearingDown() || !isShown(browser, tab.id)) return
    browser.fullScreenTab = tab.id
    view.setBorderRadius(0)
    if (!browser.window.isFullScreen()) {
      browser.fullScreenForPage = true
      browser.window.setFullScreen(true)
    }
    browser.layout()
  },

  leavePageFullScreen: (id) => {
    if (browser.fullScreenTab !== id) return
    browser.fullScreenTab = null
    if (browser.tearingDown()) return
    browser.tabs.get(id)?.view?.setBorderRadius(PAGE_RADIUS)
    const ours = browser.fullScreenForPage
    browser.fullScreenForPage = false
    if (ours && browser.window.isFullScreen()) browser.window.setFullScreen(false)
    browser.layout()
  },
})
