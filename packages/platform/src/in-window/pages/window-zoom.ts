import { emit } from "../registry.ts"
import { isZoomed } from "../window.ts"
import { restoreZooms } from "./pages.ts"

const RETRIES_MS = 250

let isSettingBack = false

/**
 * Chromium's own dialogs have keys that zoom the window beneath them, and no document of ours hears those. Nothing sets the
 * window back before the dialog is gone.
 */
const setBack = (): void => {
  isSettingBack = isZoomed()
  if (isSettingBack) {
    emit("window.zoomed")
    setTimeout(setBack, RETRIES_MS)
    // Every page was zoomed with it, and has lost its own zoom.
  } else restoreZooms()
}

addEventListener("resize", () => isSettingBack || !isZoomed() || setBack())
