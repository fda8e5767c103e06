import {
  type Disposition,
  forEachEvent,
  type HostWindow,
  type Page,
  type PageEvent,
  type Verdict,
} from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../cores.ts"
import type { ProfileRecord } from "../state/records.ts"
import { opensFromPage } from "./link-sites.ts"

export const makeOpenedWindows = (browser: Cores) => {
  /**
   * Answers a page that wants another window: popups may open, anything else becomes a Today tab of the profile.
   * `byAgent` is `drivenOrOpenedByDriven` of the asking page.
   */
  const openWindowFrom = (
    owner: ProfileRecord,
    url: string,
    disposition: Disposition,
    byAgent: boolean,
    opener?: TabId,
  ): Verdict => {
    if (!opensFromPage(url)) return "Deny"
    // Agents reach tabs alone, and have nothing to bring before the user.
    if (disposition === "NewWindow" && !byAgent) return "Allow"
    const isBehind = byAgent && opener !== undefined && !browser.tabs.isShown(opener)
    browser.tabs.open(owner, url, disposition !== "BackgroundTab" && !isBehind, "Today", (tab) => {
      Object.assign(tab, { openedByAgent: byAgent, opener })
    })
    return "Deny"
  }

  /** Answers a new popup window's own requests for windows, and hands on the mark of agents' pages. It lies in the main window or the one given. */
  const followPopup = (owner: ProfileRecord, popup: Page, byAgent: boolean, window?: HostWindow) => {
    if (byAgent) browser.tabs.agentPopupOpened(popup)
    browser.runFork(browser.features.followPage(popup, owner))
    const isAgents = () => browser.tabs.drivenOrOpenedByDriven(popup)
    popup.handle({
      openWindow: (url, disposition) => openWindowFrom(owner, url, disposition, isAgents()),
      beforeUnload: () => browser.tabs.askToLeave(window),
    })
    const handle = (event: PageEvent) => {
      if (event._tag === "OpenedWindow") followPopup(owner, event.popup, isAgents(), window)
      if (event._tag === "ContextMenu") browser.commands.contextMenu(popup, event.request, owner)
      if (event._tag === "Destroyed") browser.tabs.agentPopupClosed(popup)
    }
    browser.runFork(forEachEvent(popup.events, (event) => Effect.sync(() => handle(event)), "A popup's event"))
  }

  return { openWindowFrom, followPopup }
}
