import { Button } from "@ferrune/interface/kit"
import { order } from "../../bridge/index.ts"
import { AgentOrb } from "../orb/agent-orb.tsx"
import type { ModelProps } from "../rules.ts"

/** Shown while an agent is connected, and for as long as tabs that one drives are open. */
export const AgentBar = ({ model: { browser } }: ModelProps) => {
  const { clients, driving } = browser?.agent ?? { clients: 0, driving: [] }
  if (clients === 0 && driving.length === 0) return null
  const tabs = driving.length === 1 ? "1 tab" : `${driving.length} tabs`
  const label = clients > 0 ? `Agent connected · ${tabs}` : `Agent used ${tabs}`
  return (
    <div class="status" role="status">
      <AgentOrb />
      <span class="label" title={label}>
        {label}
      </span>
      <Button onClick={() => order({ _tag: "StopAgents" })}>Stop</Button>
    </div>
  )
}
