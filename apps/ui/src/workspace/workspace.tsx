import { component, type Next } from "@ferrune/interface/runtime"
import type { SyncStatus, Tab, WorkspaceRow } from "@ferrune/protocol"
import { type Memory, memories, readMemory } from "./memory.ts"
import type { Report } from "./panel/message.ts"
import type { PanelArgs } from "./panel/model.ts"
import { Panel } from "./panel/panel.tsx"
import { hasManagementPage } from "./place.ts"

type Args = {
  readonly profile: string
  readonly scope: string
  readonly tab: string
  readonly tabs: ReadonlyArray<Tab>
  readonly sidebarVisible: boolean
  readonly mac: boolean
  readonly sync: SyncStatus | undefined
}

type Model = {
  readonly memory: Memory
  /** The workspaces of the profile that were opened or found, by their keys. */
  readonly known: Readonly<Partial<Record<string, WorkspaceRow>>>
  readonly profile: string
}

const NOTHING_KNOWN: Model["known"] = {}

type Message = Report | { readonly _tag: "ChangedArgs" } | { readonly _tag: "ChangedMemory"; readonly memory: Memory }

const update = (model: Model, message: Message, { profile, tabs }: Args): Next<Model, Message> => {
  switch (message._tag) {
    case "ChangedArgs": {
      const isSame = profile === model.profile && (hasManagementPage(tabs) || model.known === NOTHING_KNOWN)
      return [isSame ? model : { ...model, profile, known: NOTHING_KNOWN }]
    }
    case "ChangedMemory":
      return [{ ...model, memory: message.memory }]
    case "LearntSpace":
      return [{ ...model, known: { ...model.known, [message.scope]: message.row } }]
    case "SignedOut":
      return [{ ...model, known: NOTHING_KNOWN }]
    default:
      return message satisfies never
  }
}

const syncOf = (status: SyncStatus | undefined): PanelArgs["sync"] => {
  if (status === undefined) return "off"
  if (status.problem !== null) return "error"
  if (status.busy) return "working"
  return status.connected ? "connected" : "off"
}

/** The workspace's tools in the sidebar. They begin anew when the profile, the workspace or the sign-in changes. */
export const Workspace = component<Args, Model, Message>({
  name: "Workspace",
  init: ({ profile }) => [{ memory: readMemory(), known: NOTHING_KNOWN, profile }],
  update,
  changedArgs: () => ({ _tag: "ChangedArgs" }),
  subscriptions: () => [memories((memory) => ({ _tag: "ChangedMemory", memory }))],
  view: ({ memory, known }, send, { profile, scope, tab, tabs, sidebarVisible, mac, sync }) => {
    const hasManage = hasManagementPage(tabs)
    const url = tabs.find(({ id }) => id === tab)?.url ?? ""
    return (
      <Panel
        key={`${profile} ${scope} ${hasManage}`}
        place={{ profile, scope, tab, url, tabs }}
        hasManage={hasManage}
        known={known[scope]}
        memory={memory}
        sidebarVisible={sidebarVisible}
        mac={mac}
        sync={syncOf(sync)}
        onReport={send}
      />
    )
  },
})
