import type { BrowserContext } from "../../core/context.ts"
import { live } from "../../core/tabs/browser-model.ts"
import { makeOverlays } from "./overlays.ts"

export const overlaysOf = (browser: BrowserContext) => {
  const shownPage = () => {
    const tab = browser.shownTab()
    return tab && live(tab)
  }

  return makeOverlays({
    windowSize: () => browser.window.contentSize(),
    hasPage: () => shownPage() !== undefined,
    focusOverlay: () => browser.overlayView.page.focus(),
    focusPage: () => (shownPage() ?? browser.ui.page).focus(),
    layout: () => browser.layout(),
    publish: () => browser.publish(),
    runFork: browser.runFork,
    tearingDown: () => browser.tearingDown(),
    stopFinding: () => browser.stopFinding(),
    dropPeek: () => browser.dropPeek(),
    closed: () => browser.permissions.showNext(),
    left: () => browser.features.overlayLeft(),
  })
}
