import { forEachEvent, type PageEvent } from "@ferrune/engine"
import { Effect } from "effect"
import type { BrowserContext } from "../context.ts"
import type { TabOperations } from "../operations.ts"
import { opensFromPage } from "./link-sites.ts"
import { isShown } from "./shown-tabs.ts"

type OpenedWindows = Pick<TabOperations, "openWindowFrom" | "followPopup">

export const makeOpenedWindows = (browser: BrowserContext): OpenedWindows => {
  const openWindowFrom: OpenedWindows["openWindowFrom"] = (owner, url, disposition, byAgent, opener) => {
    if (!opensFromPage(url)) return "Deny"
    // Agents reach tabs alone, and have nothing to bring before the user.
    if (disposition === "NewWindow" && !byAgent) return "Allow"
    const isBehind = byAgent && opener !== undefined && !isShown(browser, opener)
    browser.openTab(owner, url, disposition !== "BackgroundTab" && !isBehind, "Today", (tab) => {
      Object.assign(tab, { openedByAgent: byAgent, opener })
    })
    return "Deny"
  }

  const followPopup: OpenedWindows["followPopup"] = (owner, popup, byAgent, window) => {
    if (byAgent) browser.agentPopups.add(popup.id)
    browser.runFork(browser.features.followPage(popup, owner))
    const isAgents = () => browser.drivenOrOpenedByDriven(popup)
    popup.handle({
      openWindow: (url, disposition) => openWindowFrom(owner, url, disposition, isAgents()),
      beforeUnload: () => browser.askToLeave(popup, window),
    })
    const handle = (event: PageEvent) => {
      if (event._tag === "OpenedWindow") followPopup(owner, event.popup, isAgents(), window)
      if (event._tag === "ContextMenu") browser.contextMenu(popup, event.request, owner)
      if (event._tag === "Destroyed") browser.agentPopups.delete(popup.id)
    }
    browser.runFork(forEachEvent(popup.events, (event) => Effect.sync(() => handle(event)), "A popup's event"))
  }

  return { openWindowFrom, followPopup }
}
