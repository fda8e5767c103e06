import { named } from "@ferrune/interface/runtime"

/** The row of the active tab; it is scrolled into view when another tab becomes active. */
export const ACTIVE_TAB = "App.activeTab"

export const namedActive = (active: boolean) => (active ? named(ACTIVE_TAB) : {})
