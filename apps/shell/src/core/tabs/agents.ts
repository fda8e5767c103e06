/*
 * Tracks which tabs agents drive, in `browser.tabs.agent`, an object that is replaced on each
 * update and not changed in place. `setAgent` compares the driven tabs before and after, so that
 * pages newly driven keep rendering in the background and released ones are throttled again.
 */
import { join } from "node:path"
import type { AgentState, TabId } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import { savedAgent } from "../storage/saved-settings.ts"

export const makeAgents = (browser: Cores) => {
  const isDriven = (id: TabId): boolean => browser.tabs.agent.driving.includes(id)

  /** An agent drives the tab, or one that led there. */
  const isLedByAgent = (id: TabId | undefined, steps = 10): boolean =>
    id !== undefined && (isDriven(id) || (steps > 0 && isLedByAgent(browser.tabs.get(id)?.opener, steps - 1)))

  // Throttling is set on a page, so a tab that sleeps is woken first, and a frozen page is
  // resumed.
  const keepRendering = (id: TabId) => {
    const tab = browser.tabs.get(id)
    if (tab === undefined) return
    const { page } = tab.view ?? browser.tabs.wake(tab)
    if (page.freezing?.isFrozen()) page.freezing.resume()
    page.setBackgroundThrottling(false)
  }

  const setAgent = (change: Partial<Omit<AgentState, "enabled">>) => {
    const { driving: before, clients } = browser.tabs.agent
    // Compared with the count from before the update: going from 1 client to 2 is reported, going
    // from 2 to 1 or leaving the count out is not.
    if ((change.clients ?? 0) > clients) browser.usage.agentConnected()
    // Ids without a record are dropped. With `before` as [a, b] and a change to [b, c, x], where x
    // has closed, `now` is [b, c]: a is released and c is added.
    const now = (change.driving ?? before).filter((id) => browser.tabs.has(id))
    browser.tabs.agent = { ...browser.tabs.agent, ...change, driving: now }
    const released = before.filter((id) => !now.includes(id))
    const added = now.filter((id) => !before.includes(id))
    for (const id of released) browser.tabs.get(id)?.view?.page.setBackgroundThrottling(true)
    added.forEach(keepRendering)
    if (released.length + added.length > 0) browser.window.layout()
    browser.window.publish()
  }

  // Closing a tab calls this once its record is deleted, so no page is throttled here, and
  // publishing is left to the caller.
  const endDriving = (id: TabId) => {
    const { agent } = browser.tabs
    browser.tabs.agent = { ...agent, driving: agent.driving.filter((driven) => driven !== id) }
  }

  const toggleAgentControl = () => {
    const enabled = !browser.tabs.agent.enabled
    browser.tabs.agent = { ...browser.tabs.agent, enabled }
    // The file gets the switch alone, not the driven tabs or the number of clients.
    browser.write(join(browser.userData, savedAgent.name), savedAgent.write({ enabled }))
    browser.window.publish()
  }

  const stopAgents = () => {
    for (const stop of browser.tabs.stopListeners) stop()
  }

  return {
    isDriven,
    isLedByAgent,
    setAgent,
    endDriving,
    toggleAgentControl,
    stopAgents,
  }
}
