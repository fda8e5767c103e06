import type { PageId } from "@ferrune/engine"
import type { AgentState, FolderId, TabGroup, TabId, TabZone } from "@ferrune/protocol"
import type { TabRecord } from "../state/records.ts"

export interface LeftPlace {
  readonly zone: TabZone
  readonly index: number
  readonly folder: FolderId | null
  /** Among the folder's children. */
  readonly child: number
}

interface Finding {
  readonly tab: TabId
  readonly text: string
  readonly request: number | null
}

/** What is known of the tabs at any moment; each field has one owner that changes it. */
export const tabVariables = (agentEnabled: boolean) => ({
  tabOfPage: new Map<number, TabId>(),
  groups: [] as ReadonlyArray<TabGroup>,
  finding: null as Finding | null,
  /** Tabs whose page is shown narrower, as on a phone or a tablet. */
  previewWidths: new WeakMap<TabRecord, number>(),
  /** The tab whose capture is being edited in the interface. */
  editingCapture: null as TabId | null,
  fullScreenTab: null as TabId | null,
  fullScreenForPage: false,
  /** Where a tab stood before it was moved into the other zone by the active-zone toggle. */
  leftPlaces: new Map<TabId, LeftPlace>(),
  renamingFolder: null as FolderId | null,
  renamingTab: null as TabId | null,
  agent: { enabled: agentEnabled, clients: 0, driving: [] } satisfies AgentState as AgentState,
  /** Popup windows that an agent's page opened, or that one of them opened. */
  agentPopups: new Set<PageId>(),
  /** Called when the user stops the agents. */
  stopListeners: new Set<() => void>(),
})
