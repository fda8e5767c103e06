import type { HostWindow } from "@ferrune/engine"

/** How a run shows its windows. Only "shown" takes the keyboard, and "hidden" windows are never seen. */
export type WindowMode = "shown" | "background" | "hidden"

export const presentWindow = (window: HostWindow, mode: WindowMode): void => {
  if (mode === "shown") window.activate()
  if (mode === "background") window.showInactive()
}
