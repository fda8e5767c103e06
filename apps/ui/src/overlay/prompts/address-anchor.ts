import type { StyleRecord } from "@ferrune/interface/theme"
import { type BrowserState, CONTENT_INSET, UNIFIED_BAR_HEIGHT, type WindowButtons } from "@ferrune/protocol"

type AddressAnchor = {
  /** Where the middle of the address button lies: pixels, or a share of the window's width. */
  readonly x: string
  /** From the window's top to the lower edge of the button. */
  readonly bottom: number
  /** The address is out of sight, so nothing can point at it. */
  readonly detached: boolean
}

const BUTTON_ROOM: Readonly<Record<WindowButtons, number>> = { System: 68, FullScreen: 4, Windows: 94, Hidden: 4 }
const ADDRESS_BUTTON_HEIGHT = 28

/** Where what belongs to the address bar hangs. */
export const addressAnchor = (
  state: Pick<BrowserState, "addressBar" | "sidebarVisible" | "sidebarWidth" | "windowButtons">,
): AddressAnchor => {
  const { addressBar, sidebarVisible, sidebarWidth, windowButtons } = state
  switch (addressBar) {
    case "Sidebar":
      return sidebarVisible ? { x: "40px", bottom: 82, detached: false } : { x: "48px", bottom: -5, detached: true }
    case "Unified":
      return { x: "50%", bottom: (UNIFIED_BAR_HEIGHT + ADDRESS_BUTTON_HEIGHT) / 2, detached: false }
    case "TopBar": {
      const left = sidebarVisible ? sidebarWidth + 4 : CONTENT_INSET + BUTTON_ROOM[windowButtons]
      return { x: `${left + 126 + 32}px`, bottom: 39, detached: false }
    }
  }
}

export const anchorVariables = ({ x, bottom }: AddressAnchor): StyleRecord => ({
  "--anchor-x": x,
  "--anchor-bottom": `${bottom}px`,
})
