/*
 * Shows what the agents are doing, with a button that orders them to stop.
 */
import { Button } from "@ferrune/interface/kit"
import { agentLabel } from "@ferrune/protocol"
import { order } from "../../bridge/index.ts"
import { AgentOrb } from "../orb/agent-orb.tsx"
import type { ModelProps } from "../rules.ts"

export const AgentBar = ({ model: { browser } }: ModelProps) => {
  // Null without a browser state; an empty label counts as none too, so no bar is left without
  // text.
  const label = browser && agentLabel(browser.agent)
  if (!label) return null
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
