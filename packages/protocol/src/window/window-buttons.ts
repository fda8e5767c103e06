import { Schema } from "effect"

/** Who draws the window's buttons: the system, or the interface (`Windows`, and `Hidden` when turned off). */
export const WindowButtons = Schema.Literals(["System", "FullScreen", "Windows", "Hidden"])
export type WindowButtons = typeof WindowButtons.Type

export const WindowButton = Schema.Literals(["Close", "Minimize", "Zoom"])
export type WindowButton = typeof WindowButton.Type

/** The window draws its own buttons, so shortcuts are written with Ctrl, Alt and Shift as well. */
export const noTrafficLights = (buttons: WindowButtons): boolean => buttons === "Windows" || buttons === "Hidden"
