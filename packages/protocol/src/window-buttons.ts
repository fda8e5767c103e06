import { Schema } from "effect"

/** Who draws the window's buttons: the system, or the interface (`Windows`, and `Hidden` when turned off). */
export const WindowButtons = Schema.Literals(["System", "FullScreen", "Windows", "Hidden"])
export type WindowButtons = typeof WindowButtons.Type

export const WindowButton = Schema.Literals(["Close", "Minimize", "Zoom"])
export type WindowButton = typeof WindowButton.Type
