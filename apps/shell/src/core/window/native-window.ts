import { type Desktop, UiHost, WindowHost } from "@ferrune/engine"
import type { LayoutPrefs } from "@ferrune/protocol"
import { Effect } from "effect"
import { windowModeOf } from "../../process/environment.ts"
import { MAIN_WINDOW_SIZE } from "./main-window-size.ts"

/** The interface draws the window's buttons, which allows the unified address bar. */
export const drawsButtons = ({ isPackaged }: Desktop["Service"]): boolean =>
  process.platform !== "darwin" || (!isPackaged && process.env.VESK_DRAWN_BUTTONS === "1")

/** Opens the main window, with nothing in its documents yet. */
export const openNativeWindow = Effect.fnUntraced(function* (prefs: LayoutPrefs, drawnButtons: boolean) {
  const windows = yield* WindowHost
  const uiHost = yield* UiHost
  const host = windows.createWindow({
    size: MAIN_WINDOW_SIZE,
    minimumSize: { width: 720, height: 480 },
    buttons: process.platform === "darwin" ? { x: 18, y: 18 } : undefined,
    translucent: prefs.windowOpacity < 1,
    drawsButtons: drawnButtons,
  })
  // The main interface document and the overlay document.
  const [ui, overlayView] = [uiHost.createUiView(), uiHost.createUiView("overlay")]
  host.addView(ui)
  host.addView(overlayView, 0)
  return { host, ui, overlayView, drawnButtons, mode: yield* windowModeOf(process.env) }
})

export type NativeWindow = Effect.Success<ReturnType<typeof openNativeWindow>>
