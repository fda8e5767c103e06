import type { AddressBarPlace } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"

/** Where the address bar is. Where the sidebar hides it, it comes up as long as agents work: nothing else tells of them. */
export const barPlaceOf = ({ window: { prefs }, tabs }: Pick<Cores, "window" | "tabs">): AddressBarPlace =>
  prefs.addressBar === "Sidebar" && !prefs.sidebarVisible && tabs.agent.driving.length > 0 ? "TopBar" : prefs.addressBar
