import {
  CONTENT_INSET,
  clampSidebarWidth,
  type LayoutPrefs,
  nextAddressBar,
  normalizeAddressBar,
  SIDEBAR_ANIMATION_MS,
} from "@ferrune/protocol"
import type { Fiber } from "effect"
import type { BrowserContext } from "../context.ts"
import type { LayoutOperations } from "../operations.ts"
import { shownTabs } from "../tabs/shown-tabs.ts"
import { animate } from "./animation.ts"
import { sidebarEasing } from "./easing.ts"
import { hasRoomForSystemButtons } from "./window-buttons.ts"

type SidebarMotion = Pick<
  LayoutOperations,
  | "toggleSidebar"
  | "beginResize"
  | "resize"
  | "endResize"
  | "setAddressBar"
  | "switchAddressBar"
  | "stopAnimation"
  | "animateTabLeft"
>

/** The left edge of the pages while nothing moves. */
export const tabLeftOf = (prefs: LayoutPrefs): number => (prefs.sidebarVisible ? prefs.sidebarWidth : CONTENT_INSET)

export const makeSidebarMotion = (browser: BrowserContext): SidebarMotion => {
  let animation: Fiber.Fiber<void> | undefined

  const stopAnimation = () => {
    animation?.interruptUnsafe()
    animation = undefined
  }

  const moveTabLeft = (left: number) => {
    stopAnimation()
    browser.tabLeft = left
    browser.layout()
  }

  const animateTabLeft = (target: number) => {
    // The interface jumps as well then.
    if (browser.desktop.prefersReducedMotion()) return moveTabLeft(target)
    stopAnimation()
    const start = browser.tabLeft
    const slide = (share: number) => {
      if (browser.tearingDown()) return false
      browser.tabLeft = start + (target - start) * sidebarEasing(share)
      // The find bar and toasts follow at the end.
      if (share < 1) browser.slide()
      else browser.layout()
      return true
    }
    animation = browser.runFork(animate(SIDEBAR_ANIMATION_MS, slide))
  }

  const placeSystemButtons = () =>
    browser.window.setButtonsVisible(hasRoomForSystemButtons(browser.prefs, browser.drawnButtons))

  const setAddressBar: SidebarMotion["setAddressBar"] = (place) => {
    if (!browser.changeLayout({ addressBar: normalizeAddressBar(place, browser.drawnButtons) })) return
    placeSystemButtons()
    browser.layout()
    if (browser.prefs.addressBar !== "TopBar") return
    for (const tab of shownTabs(browser)) browser.runFork(browser.pictures.sampleEdge(tab))
  }

  return {
    toggleSidebar: () => {
      browser.changeLayout({ sidebarVisible: !browser.prefs.sidebarVisible })
      placeSystemButtons()
      animateTabLeft(tabLeftOf(browser.prefs))
    },
    beginResize: stopAnimation,
    resize: (width) => {
      if (!browser.prefs.sidebarVisible) return
      browser.prefs = { ...browser.prefs, sidebarWidth: clampSidebarWidth(width) }
      moveTabLeft(browser.prefs.sidebarWidth)
      browser.publish()
    },
    endResize: () => {
      // A press on the edge during the slide stops it halfway, and may end without a move.
      if (browser.tabLeft !== tabLeftOf(browser.prefs)) moveTabLeft(tabLeftOf(browser.prefs))
      browser.saveLayout()
    },
    setAddressBar,
    switchAddressBar: () => setAddressBar(nextAddressBar(browser.prefs.addressBar, browser.drawnButtons)),
    stopAnimation,
    animateTabLeft,
  }
}
