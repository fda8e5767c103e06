/*
 * Draws the agent controls from `shown.agent` and turns clicks into messages through `send`.
 * Nothing is kept here, so the switch and the texts follow the next state that is shown.
 * Disconnecting has a message of its own, apart from the switch, and its row is there only while a
 * client is connected.
 */
import { Button, Switch, systemWindowButtons } from "@ferrune/interface/kit"
import type { BrowserState } from "@ferrune/protocol"
import { ActionButton, type SectionProps, SettingsGroup, SettingsRow } from "./rows.tsx"

/**
 * Control being off goes before the count, so with it off the text is the same even if `clients`
 * is above 0.
 */
const connections = ({ agent: { enabled, clients } }: BrowserState): string => {
  if (!enabled) return "Agents cannot connect to Ferrune."
  if (clients === 0) return "No agent is connected."
  return clients === 1 ? "1 agent is connected." : `${clients} agents are connected.`
}

export const AgentsSection = ({ shown, send }: SectionProps) => (
  <>
    <p class="lead">
      Agents can control Ferrune through the local command line or MCP server. The sidebar marks tabs an agent is using.
    </p>
    <SettingsGroup>
      <SettingsRow label="Allow agent control" detail={connections(shown)}>
        <Switch
          label="Allow agent control"
          on={shown.agent.enabled}
          change={() => send({ _tag: "ClickedAction", id: "ToggleAgentControl" })}
        />
      </SettingsRow>
      {shown.agent.clients > 0 ? (
        <SettingsRow label="Connected agents" detail="Disconnect all agents and allow new connections.">
          <Button class="danger" onClick={() => send({ _tag: "ClickedStopAgents" })}>
            Disconnect
          </Button>
        </SettingsRow>
      ) : null}
    </SettingsGroup>
    {systemWindowButtons(shown) ? (
      <SettingsGroup title="Command line">
        <SettingsRow label="vesk" detail="Control Ferrune from your terminal.">
          <ActionButton id="InstallCommandLineTool" label="Install…" shown={shown} send={send} />
        </SettingsRow>
      </SettingsGroup>
    ) : null}
  </>
)
