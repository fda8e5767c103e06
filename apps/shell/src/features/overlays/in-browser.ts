import type { Cores } from "../../core/cores.ts"
import { live } from "../../core/tabs/browser-model.ts"
import { makeOverlays } from "./overlays.ts"

export const overlaysOf = (browser: Pick<Cores, "features" | "permissions" | "runFork" | "tabs" | "window">) => {
  const shownPage = () => {
    const tab = browser.tabs.active()
    return tab && live(tab)
  }

  return makeOverlays({
    windowSize: () => browser.window.host.contentSize(),
    hasPage: () => shownPage() !== undefined,
    focusOverlay: () => browser.window.overlayView.page.focus(),
    focusPage: () => (shownPage() ?? browser.window.ui.page).focus(),
    layout: () => browser.window.layout(),
    publish: () => browser.window.publish(),
    runFork: browser.runFork,
    tearingDown: () => browser.window.tearingDown(),
    stopFinding: () => browser.tabs.stopFinding(),
    dropPeek: () => browser.window.dropPeek(),
    closed: () => browser.permissions.showNext(),
    left: () => browser.features.overlayLeft(),
  })
}
