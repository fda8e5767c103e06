/*
 * Picks the label for an action from the current browser state, so that a toggle names what it
 * would do next, not what is on now. An action without a case of its own keeps the fixed title of
 * its row.
 */
import { nextAddressBar } from "../window/layout.ts"
import { noTrafficLights } from "../window/window-buttons.ts"
import type { Action } from "./action.ts"
import { activeTabOf, type BrowserState } from "./browser-state.ts"

const addressBarTitles = {
  Sidebar: "Move Address Bar to Sidebar",
  TopBar: "Move Address Bar to Top",
  Unified: "Use Unified Top Bar",
} as const

/** The title that says what the action would do now. */
export const actionTitle = (action: Action, state: BrowserState): string => {
  switch (action.id) {
    case "OpenInOtherEngine":
      if (state.engineTrial === undefined) return action.title
      return state.engineTrial.current === "WebKit" ? "Open in Chromium" : "Open in WebKit"
    case "ToggleSiteEngine":
      // Without a trial, or with a null `siteEngine`, the comparison is false, so the title offers
      // WebKit.
      return state.engineTrial?.siteEngine === "WebKit" ? "Use Chromium for This Site" : "Use WebKit for This Site"
    case "TogglePin":
      // Without an active tab the zone is undefined, which gives "Pin Tab".
      return activeTabOf(state)?.zone === "Pinned" ? "Unpin Tab" : "Pin Tab"
    case "ToggleFavorite":
      return activeTabOf(state)?.zone === "Favorite" ? "Remove from Favorites" : "Add to Favorites"
    case "SwitchAddressBar":
      // The title is looked up by the place that the switch leads to: from "TopBar" with hidden
      // window buttons that is "Unified", with system buttons "Sidebar".
      return addressBarTitles[nextAddressBar(state.addressBar, noTrafficLights(state.windowButtons))]
    case "ToggleAgentControl":
      return state.agent.enabled ? "Turn Off Agent Control" : "Turn On Agent Control"
    default:
      return action.title
  }
}
