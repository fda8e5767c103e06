import type { Toast, ToastKind } from "@ferrune/protocol"
import { Effect } from "effect"
import { nextToastId, TOAST_MS } from "../../core/window/toast.ts"
import { timerOn } from "../../process/timer.ts"
import type { Around, OverlaysState } from "./overlays.ts"

const TOAST_EXIT_MS = 200

/** Toasts are drawn by the overlay document in a view of their size, so they wait for overlays to be gone. */
export const makeToasts = (state: OverlaysState, browser: Around) => {
  const timer = timerOn(browser.runFork)

  /** Raises the overlay view for a toast, or lowers it after one. */
  const fitToast = () => {
    if (browser.window.tearingDown() || state.shown !== null || state.exiting) return
    const fit = state.toast === null ? "Window" : "Toast"
    if (fit !== state.fits) {
      state.fits = fit
      browser.window.layout()
    }
    browser.window.publish()
  }

  const hide = () => {
    state.toast = null
    if (state.fits !== "Toast") return
    browser.window.publish()
    timer.restart(TOAST_EXIT_MS, Effect.sync(fitToast))
  }

  const show = (toast: Toast, inCorner: boolean) => {
    const moves = state.toastInCorner !== inCorner && state.fits === "Toast"
    state.toast = toast
    state.toastInCorner = inCorner
    timer.restart(TOAST_MS, Effect.sync(hide))
    if (moves) browser.window.layout()
    fitToast()
  }

  return {
    fitToast,
    showToast: (kind: ToastKind) => {
      if (state.shown === null) show({ id: nextToastId(), kind }, false)
    },
    showZoom: (zoom: number) => {
      if (state.shown !== null) return
      // One toast counts along while the user goes on zooming.
      const id = state.toast?.kind === "Zoomed" ? state.toast.id : nextToastId()
      show({ id, kind: "Zoomed", zoom }, true)
    },
  }
}
