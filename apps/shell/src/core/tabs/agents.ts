import { join } from "node:path"
import type { TabId } from "@ferrune/protocol"
import type { BrowserContext } from "../context.ts"
import type { TabOperations } from "../operations.ts"
import { savedAgent } from "../storage/saved-settings.ts"

type Agents = Pick<
  TabOperations,
  "isDriven" | "setAgent" | "toggleAgentControl" | "stopAgents" | "drivenOrOpenedByDriven"
>

export const makeAgents = (browser: BrowserContext): Agents => {
  const isDriven = (id: TabId) => browser.agent.driving.includes(id)

  const drivenOrOpenedByDriven: Agents["drivenOrOpenedByDriven"] = (page) => {
    const id = browser.tabIdOf(page)
    if (id === undefined) return browser.agentPopups.has(page.id)
    return isDriven(id) || browser.tabs.get(id)?.openedByAgent === true
  }

  const keepRendering = (id: TabId) => {
    const tab = browser.tabs.get(id)
    if (tab === undefined) return
    const { page } = tab.view ?? browser.wake(tab)
    if (page.freezing?.isFrozen()) page.freezing.resume()
    page.setBackgroundThrottling(false)
  }

  const setAgent: Agents["setAgent"] = ({ driving = browser.agent.driving, ...agent }) => {
    const before = browser.agent.driving
    const now = driving.filter((id) => browser.tabs.has(id))
    browser.agent = { ...browser.agent, ...agent, driving: now }
    const released = before.filter((id) => !now.includes(id))
    const added = now.filter((id) => !before.includes(id))
    for (const id of released) browser.tabs.get(id)?.view?.page.setBackgroundThrottling(true)
    added.forEach(keepRendering)
    if (released.length + added.length > 0) browser.layout()
    browser.publish()
  }

  const toggleAgentControl = () => {
    const enabled = !browser.agent.enabled
    browser.agent = { ...browser.agent, enabled }
    browser.write(join(browser.userData, savedAgent.name), savedAgent.write({ enabled }))
    browser.publish()
  }

  /** Whatever the agents opened is the user's from here on. */
  const stopAgents = () => {
    for (const stop of browser.stopListeners) stop()
    for (const tab of browser.tabs.values()) tab.openedByAgent = false
    browser.agentPopups.clear()
  }

  return { isDriven, setAgent, toggleAgentControl, stopAgents, drivenOrOpenedByDriven }
}
