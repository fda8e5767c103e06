import { Schema } from "effect"

export const SIDEBAR_WIDTH = 260
export const SIDEBAR_MIN_WIDTH = 200
export const SIDEBAR_MAX_WIDTH = 440
export const SIDEBAR_ANIMATION_MS = 260
export const CONTENT_INSET = 8
export const TOP_BAR_HEIGHT = 34
export const UNIFIED_BAR_HEIGHT = CONTENT_INSET + TOP_BAR_HEIGHT
export const MAX_SPLIT_TABS = 4
export const SPLIT_GAP = CONTENT_INSET

export const AddressBarPlace = Schema.Literals(["Sidebar", "TopBar", "Unified"])
export type AddressBarPlace = typeof AddressBarPlace.Type

export const clampSidebarWidth = (width: number): number =>
  Math.round(Math.min(SIDEBAR_MAX_WIDTH, Math.max(SIDEBAR_MIN_WIDTH, width)))

export const normalizeAddressBar = (place: AddressBarPlace, unifiedAllowed: boolean): AddressBarPlace =>
  place === "Unified" && !unifiedAllowed ? "Sidebar" : place

export const nextAddressBar = (current: AddressBarPlace, unifiedAllowed: boolean): AddressBarPlace => {
  switch (normalizeAddressBar(current, unifiedAllowed)) {
    case "Sidebar":
      return "TopBar"
    case "TopBar":
      return unifiedAllowed ? "Unified" : "Sidebar"
    case "Unified":
      return "Sidebar"
  }
}

export const pageTopOf = (place: AddressBarPlace): number => {
  switch (place) {
    case "Sidebar":
      return CONTENT_INSET
    case "TopBar":
      return CONTENT_INSET + TOP_BAR_HEIGHT
    case "Unified":
      return UNIFIED_BAR_HEIGHT
  }
}
