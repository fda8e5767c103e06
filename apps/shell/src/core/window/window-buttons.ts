import type { HostWindow } from "@ferrune/engine"
import type { LayoutPrefs, WindowButton, WindowButtons } from "@ferrune/protocol"

/** What the interface has to know of the main window's buttons. */
export const windowButtonsOf = (window: {
  readonly drawn: boolean
  readonly shown: boolean
  readonly fullScreen: boolean
}): WindowButtons => {
  if (window.drawn) return window.shown ? "Windows" : "Hidden"
  return window.fullScreen ? "FullScreen" : "System"
}

/** The system's own buttons need room: the sidebar's, or that of a bar at the top. */
export const hasRoomForSystemButtons = (prefs: LayoutPrefs, drawnButtons: boolean): boolean =>
  !drawnButtons && (prefs.sidebarVisible || prefs.addressBar !== "Sidebar")

const PRESSES: Readonly<Record<WindowButton, (window: HostWindow) => void>> = {
  Close: (window) => window.close(),
  Minimize: (window) => {
    if (!window.isFullScreen()) window.minimize()
  },
  Zoom: (window) => (window.isFullScreen() ? window.setFullScreen(false) : window.toggleMaximized()),
}

export const pressWindowButton = (window: HostWindow, button: WindowButton): void => PRESSES[button](window)
