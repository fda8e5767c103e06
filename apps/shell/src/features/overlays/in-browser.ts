import type { Cores } from "../../core/cores.ts"
import { makeOverlays } from "./overlays.ts"

export const overlaysOf = (browser: Pick<Cores, "features" | "permissions" | "runFork" | "tabs" | "window">) =>
  makeOverlays({
    windowSize: () => browser.window.host.contentSize(),
    hasPage: () => browser.tabs.activePage() !== undefined,
    focusOverlay: () => browser.window.overlayView.page.focus(),
    focusPage: () => (browser.tabs.activePage() ?? browser.window.ui.page).focus(),
    layout: () => browser.window.layout(),
    publish: () => browser.window.publish(),
    runFork: browser.runFork,
    tearingDown: () => browser.window.tearingDown(),
    stopFinding: () => browser.tabs.stopFinding(),
    dropPeek: () => browser.window.dropPeek(),
    closed: () => browser.permissions.showNext(),
    left: () => browser.features.overlayLeft(),
  })
