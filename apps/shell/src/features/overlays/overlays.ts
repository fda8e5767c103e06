/*
 * Holds the one overlay that can be shown at a time, together with the toast and popup menu that
 * share its view. Openers, toasts and menus are built around a single state object, which they
 * change in place and which is also what callers read. Opening replaces whatever is shown; closing
 * clears shown at once but leaves the view up as exiting. The exit ends in finishExit, called by a
 * report or by the deadline, and then a waiting toast may take the view.
 */
import type { OpenMenu, Overlay, Toast } from "@ferrune/protocol"
import { Effect } from "effect"
import type { OverlayFit } from "../../core/asked.ts"
import type { Cores } from "../../core/cores.ts"
import { timerOn } from "../../process/timer.ts"
import { makeOverlayOpeners } from "./openers.ts"
import { makePopupMenu } from "./popup-menu.ts"
import { makeToasts } from "./toasts.ts"

const EXIT_DEADLINE_MS = 500
const INTRO_EXIT_DEADLINE_MS = 1500

export interface OverlaysState {
  shown: Overlay | null
  /** A closed overlay keeps its view on top until the document reports that its exit has played, or a deadline. */
  exiting: boolean
  /** The shape that the overlay view takes. */
  fits: OverlayFit
  toast: Toast | null
  toastInCorner: boolean
  /** The popup menu that the interface draws. */
  menu: OpenMenu | null
}

export type Around = Pick<Cores, "features" | "permissions" | "runFork" | "tabs" | "window">

/** What menus and single overlays open and close with. */
export interface OverlayBasics {
  /**
   * With focus false the overlay appears without taking the keyboard.
   */
  readonly open: (next: Overlay, focus?: boolean) => void
  readonly close: () => void
  readonly toggle: (next: Overlay) => void
}

/** What the overlay document shows over the window. */
export const makeOverlays = (browser: Around) => {
  const state: OverlaysState = {
    shown: null,
    exiting: false,
    fits: "Window",
    toast: null,
    toastInCorner: false,
    menu: null,
  }
  const deadline = timerOn(browser.runFork)
  const { fitToast, ...toasts } = makeToasts(state, browser)

  const open = (next: Overlay, focus = true) => {
    // Ends an exit still under way, so that its late report or deadline finds nothing to finish.
    state.exiting = false
    if (state.shown?._tag === "Find" && next._tag !== "Find") browser.tabs.stopFinding()
    if (next._tag !== "Peek") browser.window.dropPeek()
    // A popup menu fills state.menu before it opens its overlay, so dropping it here would leave
    // that overlay empty.
    if (next._tag !== "Menu") dropMenu()
    state.shown = next
    state.fits = next._tag === "Find" ? "FindBar" : "Window"
    state.toast = null
    browser.window.layout()
    if (focus) browser.window.overlayView.page.focus()
    browser.window.publish()
  }

  const close = () => {
    const closed = state.shown
    if (closed === null) return
    dropMenu()
    if (closed._tag === "Find") browser.tabs.stopFinding()
    if (closed._tag === "Peek") browser.window.dropPeek()
    state.shown = null
    state.exiting = true
    deadline.restart(closed._tag === "Intro" ? INTRO_EXIT_DEADLINE_MS : EXIT_DEADLINE_MS, Effect.sync(finishExit))
    if (closed._tag !== "PermissionPrompt") (browser.tabs.activePage() ?? browser.window.ui.page).focus()
    browser.permissions.showNext()
    browser.window.publish()
  }

  const finishExit = () => {
    // The report and the deadline can both arrive, and the second must do nothing, so that
    // overlayLeft runs once per exit.
    if (state.shown !== null || !state.exiting || browser.window.tearingDown()) return
    state.exiting = false
    browser.features.overlayLeft()
    // Kept until now so that the find bar leaves in its own shape.
    if (state.fits === "FindBar") state.fits = "Window"
    browser.window.layout()
    if (state.toast !== null) fitToast()
  }

  const basics = {
    open,
    close,
    finishExit,
    // Compares the tag alone: an overlay of the same kind with other contents closes too.
    toggle: (next: Overlay) => {
      if (state.shown?._tag === next._tag) close()
      else open(next)
    },
    closeIfShowing: (...tags: ReadonlyArray<Overlay["_tag"]>) => {
      if (state.shown && tags.includes(state.shown._tag)) close()
    },
    /** What is shown changes in place, or is gone without an exit. */
    replace: (next: Overlay | null) => {
      state.shown = next
    },
  }
  const { dropMenu, ...menus } = makePopupMenu(state, browser, basics)

  // Assigning onto state itself keeps later changes visible to readers; a spread copy would freeze
  // the first values.
  return Object.assign(state as Readonly<OverlaysState>, {
    ...basics,
    ...makeOverlayOpeners(state, browser, basics),
    ...toasts,
    ...menus,
  })
}

export type Overlays = ReturnType<typeof makeOverlays>
