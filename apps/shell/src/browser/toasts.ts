import type { Toast } from "@ferrune/protocol"
import { Effect } from "effect"
import { timerOn } from "../timer.ts"
import type { BrowserContext } from "./context.ts"
import type { OverlayOperations } from "./operations.ts"

export const TOAST_MS = 2000
const TOAST_EXIT_MS = 200

let lastToastId = 0
/** For the toasts of all windows. */
export const nextToastId = (): number => ++lastToastId

/** Toasts are drawn by the overlay document in a view of their size, so they wait for overlays to be gone. */
export const makeToasts = (browser: BrowserContext) => {
  const timer = timerOn(browser.runFork)

  /** Raises the overlay view for a toast, or lowers it after one. */
  const fitToast = () => {
    if (browser.tearingDown() || browser.overlay !== null || browser.overlayExiting) return
    const fit = browser.toast === null ? "Window" : "Toast"
    if (fit !== browser.overlayFits) {
      browser.overlayFits = fit
      browser.layout()
    }
    browser.publish()
  }

  const hide = () => {
    browser.toast = null
    if (browser.overlayFits !== "Toast") return
    browser.publish()
    timer.restart(TOAST_EXIT_MS, Effect.sync(fitToast))
  }

  const show = (toast: Toast, inCorner: boolean) => {
    const moves = browser.toastInCorner !== inCorner && browser.overlayFits === "Toast"
    browser.toast = toast
    browser.toastInCorner = inCorner
    timer.restart(TOAST_MS, Effect.sync(hide))
    if (moves) browser.layout()
    fitToast()
  }

  return {
    fitToast,
    showToast: (kind) => {
      if (browser.overlay === null) show({ id: nextToastId(), kind }, false)
    },
    showZoom: (zoom) => {
      if (browser.overlay !== null) return
      // One toast counts along while the user goes on zooming.
      const id = browser.toast?.kind === "Zoomed" ? browser.toast.id : nextToastId()
      show({ id, kind: "Zoomed", zoom }, true)
    },
  } satisfies Pick<OverlayOperations, "showToast" | "showZoom"> & { fitToast: () => void }
}
