import type { BrowserState, Scheme } from "@ferrune/protocol"

export const windowOpacityOf = (state: BrowserState | null): number =>
  state?.windowTranslucency === "Live" ? state.windowOpacity : 1

/** How strongly text areas are veiled so that they stay readable over whatever shines through the window. */
export const veilAlpha = (scheme: Scheme, windowOpacity: number): number => {
  const base = scheme === "Light" ? 0.7 : 0.74
  return (base * (1 - windowOpacity)) / (1 - base * windowOpacity)
}
