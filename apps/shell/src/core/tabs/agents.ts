import { join } from "node:path"
import type { Page, PageId } from "@ferrune/engine"
import type { AgentState, TabId } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import { savedAgent } from "../storage/saved-settings.ts"

export const makeAgents = (browser: Cores) => {
  /** Popup windows that an agent's page opened, or that one of them opened. */
  const popups = new Set<PageId>()

  const isDriven = (id: TabId): boolean => browser.tabs.agent.driving.includes(id)

  /** A page that an agent drives, or that a driven page led to. */
  const drivenOrOpenedByDriven = (page: Page): boolean => {
    const id = browser.tabs.idOf(page)
    if (id === undefined) return popups.has(page.id)
    return isDriven(id) || browser.tabs.get(id)?.openedByAgent === true
  }

  const keepRendering = (id: TabId) => {
    const tab = browser.tabs.get(id)
    if (tab === undefined) return
    const { page } = tab.view ?? browser.tabs.wake(tab)
    if (page.freezing?.isFrozen()) page.freezing.resume()
    page.setBackgroundThrottling(false)
  }

  const setAgent = (change: Partial<Omit<AgentState, "enabled">>) => {
    const { driving: before, clients } = browser.tabs.agent
    if ((change.clients ?? 0) > clients) browser.usage.agentConnected()
    const now = (change.driving ?? before).filter((id) => browser.tabs.has(id))
    browser.tabs.agent = { ...browser.tabs.agent, ...change, driving: now }
    const released = before.filter((id) => !now.includes(id))
    const added = now.filter((id) => !before.includes(id))
    for (const id of released) browser.tabs.get(id)?.view?.page.setBackgroundThrottling(true)
    added.forEach(keepRendering)
    if (released.length + added.length > 0) browser.window.layout()
    browser.window.publish()
  }

  const endDriving = (id: TabId) => {
    const { agent } = browser.tabs
    browser.tabs.agent = { ...agent, driving: agent.driving.filter((driven) => driven !== id) }
  }

  const toggleAgentControl = () => {
    const enabled = !browser.tabs.agent.enabled
    browser.tabs.agent = { ...browser.tabs.agent, enabled }
    browser.write(join(browser.userData, savedAgent.name), savedAgent.write({ enabled }))
    browser.window.publish()
  }

  /** Whatever the agents opened is the user's from here on. */
  const stopAgents = () => {
    for (const stop of browser.tabs.stopListeners) stop()
    for (const tab of browser.tabs.all.values()) tab.openedByAgent = false
    popups.clear()
  }

  return {
    isDriven,
    setAgent,
    endDriving,
    toggleAgentControl,
    stopAgents,
    drivenOrOpenedByDriven,
    agentPopupOpened: (popup: Page) => void popups.add(popup.id),
    agentPopupClosed: (popup: Page) => void popups.delete(popup.id),
  }
}
