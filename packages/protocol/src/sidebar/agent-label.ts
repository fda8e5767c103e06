import type { AgentState } from "./sidebar.ts"

/** What the user is told while an agent is connected, and for as long as tabs that one drives are open. */
export const agentLabel = ({ clients, driving }: Pick<AgentState, "clients" | "driving">): string | null => {
  if (clients === 0 && driving.length === 0) return null
  const tabs = driving.length === 1 ? "1 tab" : `${driving.length} tabs`
  return clients > 0 ? `Agent connected · ${tabs}` : `Agent used ${tabs}`
}
