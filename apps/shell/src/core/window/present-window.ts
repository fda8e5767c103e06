import type { HostWindow } from "@ferrune/engine"
import type { WindowMode } from "../../process/environment.ts"

/** Brings a window before the user, as far as this run may. */
export const presentWindow = (window: HostWindow, mode: WindowMode): void => {
  if (mode === "shown") window.activate()
  if (mode === "background") window.showInactive()
}
