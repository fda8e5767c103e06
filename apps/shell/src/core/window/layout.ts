/*
 * Gathers the state of tabs, overlays and panels into one scene and hands it to the reconciler,
 * which works with the native views. The reconciler reaches the browser only through the callbacks
 * given here. The same scene also answers where a page, panel or peek would lie.
 */
import { type Rect, splitOf } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import type { TabRecord } from "../state/records.ts"
import { barPlaceOf } from "./bar-place.ts"
import { peekBounds } from "./bounds.ts"
import type { NativeWindow } from "./native-window.ts"
import { geometryOf, type Scene } from "./scene.ts"
import { makeViewReconciler } from "./view-reconciler.ts"

/**
 * A fresh picture of the state at each call, so nothing here has to be kept up to date. A capture
 * counts as being edited only in the active tab of a profile that isn't private.
 */
const sceneOf = (browser: Cores): Scene => {
  const { tabs, overlays, window } = browser
  const profile = browser.profiles.shown
  const active = profile.activeTabId
  const shownTab = tabs.active()
  return {
    shown: tabs.shown(),
    previewWidth: shownTab && tabs.previewWidths.get(shownTab),
    editing: active !== null && tabs.editingCapture === active && !profile.private,
    active,
    split: splitOf(profile.splits, active),
    fullScreen: tabs.fullScreenTab,
    driving: tabs.agent.driving.flatMap((id) => tabs.get(id) ?? []),
    sidePanel: browser.sidePanels.view(),
    peek: window.peek?.view,
    overlayShown: overlays.shown !== null || overlays.exiting || overlays.fits === "Toast",
    overlayFits: overlays.fits,
    splitDrop: overlays.shown?._tag === "SplitDrop",
    findTab: tabs.finding?.tab ?? null,
    cornerToast: overlays.toastInCorner,
    left: window.tabLeft,
    addressBar: barPlaceOf(browser),
  }
}

export const makeLayout = (browser: Cores, { host, ui, overlayView }: NativeWindow) => {
  // `geometry` is kept for the frames below and isn't passed on with the rest.
  const { geometry, ...reconciler } = makeViewReconciler(host, ui, overlayView, () => sceneOf(browser), {
    hide: (tab) => browser.tabs.hide(tab.id),
    show: (tab) => browser.tabs.show(tab.id),
    publish: () => browser.window.publish(),
    closing: () => browser.window.tearingDown(),
  })
  return {
    ...reconciler,
    /** Where the tab's page lies once it is shown. */
    pageArea: (tab: TabRecord): Rect => {
      // Takes today's scene but swaps in this tab's split and preview width, as if it were active.
      // Without a pane for the tab, the whole page area is the answer.
      const split = splitOf(tab.profile.splits, tab.id)
      const scene = { ...sceneOf(browser), split, previewWidth: browser.tabs.previewWidths.get(tab) }
      const { panes, page } = geometryOf(scene, host.contentSize())
      return panes[split?.tabs.indexOf(tab.id) ?? 0] ?? page
    },
    /** Where an extension's panel lies beside the pages. */
    panelFrame: (): Rect => geometry().panel.card,
    peekFrame: (): Rect => peekBounds(geometry().page).card,
  }
}
