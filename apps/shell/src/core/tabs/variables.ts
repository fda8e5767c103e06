import type { Page } from "@ferrune/engine"
import type { AgentState, FolderId, TabGroup, TabId } from "@ferrune/protocol"
import type { TabRecord } from "../state/records.ts"

interface Finding {
  readonly tab: TabId
  readonly text: string
  readonly request: number | null
}

/** What is known of the tabs at any moment; each field has one owner that changes it. */
export const tabVariables = (agentEnabled: boolean) => ({
  groups: [] as ReadonlyArray<TabGroup>,
  finding: null as Finding | null,
  /** Tabs whose page is shown narrower, as on a phone or a tablet. */
  previewWidths: new WeakMap<TabRecord, number>(),
  /** Pages that loaded because their tab was next, and not because the user asked for them. */
  unasked: new WeakSet<Page>(),
  /** The tab whose capture is being edited in the interface. */
  editingCapture: null as TabId | null,
  fullScreenTab: null as TabId | null,
  renamingFolder: null as FolderId | null,
  renamingTab: null as TabId | null,
  agent: { enabled: agentEnabled, clients: 0, driving: [] } satisfies AgentState as AgentState,
  /** Called when the user stops the agents. */
  stopListeners: new Set<() => void>(),
})
