import { agentLabel } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"

/** Says of agents what the interface would, while a page that fills the screen hides that. */
export const keepAgentsInSight = ({ tabs, window }: Cores): void => {
  let shown: string | null = null
  window.changeListeners.add(() => {
    const label = tabs.fullScreenTab === null ? null : agentLabel(tabs.agent)
    if (label === shown) return
    shown = label
    window.host.keepNotice?.(label && `${label} · Press Esc to reach Stop`)
  })
}
