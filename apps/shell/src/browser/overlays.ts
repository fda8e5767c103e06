/*
 * Keeps the one overlay that is open and the order of steps around it. Opening replaces what is
 * there; closing clears it but leaves overlayExiting set until finishOverlayExit ends the exit.
 * Toasts and popup menus are joined in here, with fitToast and dropMenu held back for use inside.
 */
import type { Overlay } from "@ferrune/protocol"
import { Effect } from "effect"
import { timerOn } from "../timer.ts"
import { live } from "./browser-model.ts"
import type { BrowserContext } from "./context.ts"
import type { OverlayOperations } from "./operations.ts"
import { makeOverlayOpeners } from "./overlay-openers.ts"
import { makePopupMenu } from "./popup-menu.ts"
import { makeToasts } from "./toasts.ts"

const EXIT_DEADLINE_MS = 500
const INTRO_EXIT_DEADLINE_MS = 1500

/**
 * What the overlay document shows. A closed overlay keeps its view on top until the document reports that its exit has
 * played, or until the deadline when it never does.
 */
export const makeOverlays = (browser: BrowserContext): OverlayOperations => {
  const deadline = timerOn(browser.runFork)
  const { fitToast, ...toasts } = makeToasts(browser)
  const { dropMenu, ...menus } = makePopupMenu(browser)

  // When the shown tab has no live page, the main interface gets the keyboard.
  const focusPage = () => {
    const tab = browser.shownTab()
    const page = (tab && live(tab)) ?? browser.ui.page
    page.focus()
  }

  const openOverlay = (next: Overlay, focus = true) => {
    // Ends a running exit. Its deadline goes on, but finishOverlayExit does nothing while an
    // overlay is open.
    browser.overlayExiting = false
    if (browser.overlay?._tag === "Find" && next._tag !== "Find") browser.stopFinding()
    if (next._tag !== "Peek") browser.dropPeek()
    if (next._tag !== "Menu") dropMenu()
    browser.overlay = next
    browser.overlayFits = next._tag === "Find" ? "FindBar" : "Window"
    browser.toast = null
    browser.layout()
    if (focus) browser.overlayView.page.focus()
    browser.publish()
  }

  const closeOverlay = () => {
    const closed = browser.overlay
    // A second close stops here, so it can't restart the deadline of an exit already under way.
    if (closed === null) return
    dropMenu()
    if (closed._tag === "Find") browser.stopFinding()
    if (closed._tag === "Peek") browser.dropPeek()
    browser.overlay = null
    browser.overlayExiting = true
    deadline.restart(
      closed._tag === "Intro" ? INTRO_EXIT_DEADLINE_MS : EXIT_DEADLINE_MS,
      Effect.sync(finishOverlayExit),
    )
    if (closed._tag !== "PermissionPrompt") focusPage()
    browser.permissions.showNext()
    browser.publish()
  }

  const finishOverlayExit = () => {
    // The document's report and the deadline can both arrive; the first ends the exit and the
    // second finds overlayExiting false.
    if (browser.overlay !== null || !browser.overlayExiting || browser.tearingDown()) return
    browser.overlayExiting = false
    browser.features.overlayLeft()
    if (browser.overlayFits === "FindBar") browser.overlayFits = "Window"
    browser.layout()
    // A toast that came during the exit gets its fit only now, after the layout for the closed
    // overlay.
    if (browser.toast !== null) fitToast()
  }

  return {
    openOverlay,
    closeOverlay,
    finishOverlayExit,
    toggleOverlay: (next) => {
      if (browser.overlay?._tag === next._tag) closeOverlay()
      else openOverlay(next)
    },
    closeIfShowing: (...tags) => {
      if (browser.overlay && tags.includes(browser.overlay._tag)) closeOverlay()
    },
    ...makeOverlayOpeners(browser),
    ...toasts,
    ...menus,
  }
}
