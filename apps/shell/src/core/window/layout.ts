import { type Rect, splitOf } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import { shownTabs } from "../tabs/shown-tabs.ts"
import { peekBounds } from "./bounds.ts"
import type { MainFrame } from "./main-frame.ts"
import type { Scene } from "./scene.ts"
import { makeViewReconciler } from "./view-reconciler.ts"

const sceneOf = (browser: Cores): Scene => {
  const { overlays } = browser
  const { shown: profile } = browser.profiles
  const { all: tabs } = browser.tabs
  const overlay = overlays.shown
  const active = profile.activeTabId
  const shownTab = active === null ? undefined : tabs.get(active)
  return {
    shown: shownTabs(browser),
    previewWidth: shownTab && browser.tabs.previewWidths.get(shownTab),
    editing: active !== null && browser.tabs.editingCapture === active && !profile.private,
    active,
    split: splitOf(profile.splits, active),
    fullScreen: browser.tabs.fullScreenTab,
    driving: browser.tabs.agent.driving.flatMap((id) => tabs.get(id) ?? []),
    sidePanel: browser.sidePanels.view(),
    peek: browser.window.peek?.view,
    overlayShown: overlay !== null || browser.overlays.exiting || browser.overlays.fits === "Toast",
    overlayFits: browser.overlays.fits,
    splitDrop: overlay?._tag === "SplitDrop",
    findTab: browser.tabs.finding?.tab ?? null,
    cornerToast: browser.overlays.toastInCorner,
    left: browser.window.tabLeft,
    addressBar: browser.window.prefs.addressBar,
  }
}

export const makeLayout = (browser: Cores, { host, ui, overlayView }: MainFrame) => {
  const { geometry, ...reconciler } = makeViewReconciler(host, ui, overlayView, () => sceneOf(browser), {
    hide: (tab) => browser.tabs.hide(tab.id),
    show: (tab) => browser.tabs.show(tab.id),
    publish: () => browser.window.publish(),
    closing: () => browser.window.tearingDown(),
  })
  return {
    ...reconciler,
    /** Where a page lies that is shown alone. */
    pageArea: (): Rect => geometry().page,
    /** Where an extension's panel lies beside the pages. */
    panelFrame: (): Rect => geometry().panel.card,
    peekFrame: (): Rect => peekBounds(geometry().page).card,
  }
}
