import { splitOf } from "@ferrune/protocol"
import type { BrowserContext } from "../context.ts"
import type { LayoutOperations } from "../operations.ts"
import { shownTabs } from "../tabs/shown-tabs.ts"
import { peekBounds } from "./bounds.ts"
import type { Scene } from "./scene.ts"
import { makeSidebarMotion } from "./sidebar-motion.ts"
import { makeViewReconciler } from "./view-reconciler.ts"

const sceneOf = (browser: BrowserContext): Scene => {
  const { profile, overlays, tabs } = browser
  const overlay = overlays.shown
  const active = profile.activeTabId
  const shownTab = active === null ? undefined : tabs.get(active)
  return {
    shown: shownTabs(browser),
    previewWidth: shownTab && browser.previewWidths.get(shownTab),
    editing: active !== null && browser.editingCapture === active && !profile.private,
    active,
    split: splitOf(profile.splits, active),
    fullScreen: browser.fullScreenTab,
    driving: browser.agent.driving.flatMap((id) => tabs.get(id) ?? []),
    sidePanel: browser.sidePanels.view(),
    peek: browser.peek?.view,
    overlayShown: overlay !== null || browser.overlays.exiting || browser.overlays.fits === "Toast",
    overlayFits: browser.overlays.fits,
    splitDrop: overlay?._tag === "SplitDrop",
    findTab: browser.finding?.tab ?? null,
    cornerToast: browser.overlays.toastInCorner,
    left: browser.tabLeft,
    addressBar: browser.prefs.addressBar,
  }
}

export const makeLayout = (browser: BrowserContext): LayoutOperations => {
  const { geometry, ...reconciler } = makeViewReconciler(
    browser.window,
    browser.ui,
    browser.overlayView,
    () => sceneOf(browser),
    {
      hide: (tab) => browser.hide(tab.id),
      show: (tab) => browser.showHook(tab.id),
      publish: () => browser.publish(),
      closing: () => browser.tearingDown(),
    },
  )
  return {
    ...reconciler,
    ...makeSidebarMotion(browser),
    pageArea: () => geometry().page,
    panelFrame: () => geometry().panel.card,
    peekFrame: () => peekBounds(geometry().page).card,
  }
}
