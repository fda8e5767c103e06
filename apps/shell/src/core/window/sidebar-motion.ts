/*
 * Moves the left edge of the pages when the sidebar is toggled or dragged, and changes the place
 * of the address bar. The prefs say where the edge rests, while the window's `tabLeft` says where
 * it is now; the prefs change first, and the edge is then brought to them by a slide or a jump.
 * One slide runs at a time, since a new slide, a jump or the start of a drag interrupts the last.
 * A drag changes the width as it goes and is saved at its end.
 */
import {
  type AddressBarPlace,
  CONTENT_INSET,
  clampSidebarWidth,
  type LayoutPrefs,
  nextAddressBar,
  normalizeAddressBar,
  SIDEBAR_ANIMATION_MS,
} from "@ferrune/protocol"
import type { Fiber } from "effect"
import type { Cores } from "../cores.ts"
import { animate } from "./animation.ts"
import { sidebarEasing } from "./easing.ts"
import { hasRoomForSystemButtons } from "./window-buttons.ts"

/** The left edge of the pages while nothing moves. */
export const tabLeftOf = (prefs: LayoutPrefs): number => (prefs.sidebarVisible ? prefs.sidebarWidth : CONTENT_INSET)

export const makeSidebarMotion = (browser: Cores) => {
  let animation: Fiber.Fiber<void> | undefined

  const stopAnimation = () => {
    animation?.interruptUnsafe()
    animation = undefined
  }

  const moveTabLeft = (left: number) => {
    stopAnimation()
    browser.window.tabLeft = left
    browser.window.layout()
  }

  const animateTabLeft = (target: number) => {
    // The interface jumps as well then.
    if (browser.desktop.prefersReducedMotion()) return moveTabLeft(target)
    stopAnimation()
    // Read after the old slide has stopped, which may be midway, so a quick second toggle turns
    // back from there without a jump.
    const start = browser.window.tabLeft
    const slide = (share: number) => {
      if (browser.window.tearingDown()) return false
      // From 260 to 8, an eased share of 0.5 gives 260 + (8 - 260) * 0.5 = 134.
      browser.window.tabLeft = start + (target - start) * sidebarEasing(share)
      // The find bar and toasts follow at the end.
      if (share < 1) browser.window.slide()
      else browser.window.layout()
      return true
    }
    animation = browser.runFork(animate(SIDEBAR_ANIMATION_MS, slide))
  }

  const placeSystemButtons = () =>
    browser.window.host.setButtonsVisible(hasRoomForSystemButtons(browser.window.prefs, browser.window.drawnButtons))

  const setAddressBar = (place: AddressBarPlace) => {
    // Nothing is placed, laid out or sampled when `changeLayout` answers false.
    if (!browser.window.changeLayout({ addressBar: normalizeAddressBar(place, browser.window.drawnButtons) })) return
    placeSystemButtons()
    browser.window.layout()
    if (browser.window.prefs.addressBar !== "TopBar") return
    for (const tab of browser.tabs.shown()) browser.runFork(browser.pictures.sampleEdge(tab))
  }

  const toggleSidebar = () => {
    browser.window.changeLayout({ sidebarVisible: !browser.window.prefs.sidebarVisible })
    placeSystemButtons()
    animateTabLeft(tabLeftOf(browser.window.prefs))
  }

  return {
    toggleSidebar,
    showSidebar: () => {
      if (!browser.window.prefs.sidebarVisible) toggleSidebar()
    },
    beginResize: stopAnimation,
    resize: (width: number) => {
      if (!browser.window.prefs.sidebarVisible) return
      // Goes straight into the prefs, past `changeLayout`, as a drag calls this many times;
      // `endResize` does the saving.
      browser.window.prefs = { ...browser.window.prefs, sidebarWidth: clampSidebarWidth(width) }
      moveTabLeft(browser.window.prefs.sidebarWidth)
      browser.window.publish()
    },
    endResize: () => {
      // A press on the edge during the slide stops it halfway, and may end without a move.
      if (browser.window.tabLeft !== tabLeftOf(browser.window.prefs)) moveTabLeft(tabLeftOf(browser.window.prefs))
      browser.window.saveLayout()
    },
    setAddressBar,
    switchAddressBar: () => setAddressBar(nextAddressBar(browser.window.prefs.addressBar, browser.window.drawnButtons)),
    stopAnimation,
  }
}
