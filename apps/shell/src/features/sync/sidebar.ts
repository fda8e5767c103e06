import type { StoreAction } from "@ferrune/browser-state"
import { type FolderId, folderNode, type PinnedNode, type PinnedTree, type TabId, tabNode } from "@ferrune/protocol"
import type { ProfileRecord, TabRecord } from "../../core/state/records.ts"
import type { ItemOf } from "./items.ts"

type SyncedNode = ItemOf<"Folder" | "Pin">

export interface SyncedSidebar {
  readonly nodes: ReadonlyMap<string, SyncedNode>
  readonly positions: ReadonlyMap<string, ItemOf<"Position">>
}

const EMPTY: SyncedSidebar = { nodes: new Map(), positions: new Map() }
const MAX_DEPTH = 100

const isFolder = ({ nodes }: SyncedSidebar, id: string | null) => nodes.get(id ?? "")?._tag === "Folder"

/** Two devices may each have moved a folder into the other's: what hangs in the air goes to the top level. */
const parentOf = (sidebar: SyncedSidebar, id: string): FolderId | null => {
  const above = (child: string) => sidebar.positions.get(child)?.parent ?? null
  const seen = new Set([id])
  for (let ancestor = above(id); ancestor !== null; ancestor = above(ancestor)) {
    if (!isFolder(sidebar, ancestor) || seen.has(ancestor) || seen.size > MAX_DEPTH) return null
    seen.add(ancestor)
  }
  return above(id)
}

export const childrenOf = (sidebar: SyncedSidebar): ReadonlyMap<FolderId | null, ReadonlyArray<SyncedNode>> => {
  const at = ({ id }: SyncedNode) => sidebar.positions.get(id)?.at ?? Number.MAX_SAFE_INTEGER
  const ordered = [...sidebar.nodes.values()].sort((a, b) => at(a) - at(b) || (a.id < b.id ? -1 : 1))
  return Map.groupBy(ordered, ({ id }) => parentOf(sidebar, id))
}

interface LocalPin {
  readonly tab: TabRecord
  readonly parent: FolderId | null
  readonly index: number
}

const pinsOf = (
  level: PinnedTree,
  tabs: ReadonlyMap<TabId, TabRecord>,
  parent: FolderId | null = null,
): ReadonlyArray<LocalPin> =>
  level.flatMap((node, index) => {
    if (node._tag === "Folder") return pinsOf(node.children, tabs, node.id)
    const tab = tabs.get(node.id)
    return tab === undefined ? [] : { tab, parent, index }
  })

/** Brings the records of the pinned tabs in line, and gives the action that does the same for the profile's tree. */
export const applySidebar = (
  profile: ProfileRecord,
  tabs: ReadonlyMap<TabId, TabRecord>,
  sidebar: SyncedSidebar = EMPTY,
  add: (url: string) => TabRecord,
): StoreAction => {
  const children = childrenOf(sidebar)
  const { shared = [], local = [] } = Object.groupBy(pinsOf(profile.pinnedTree, tabs), ({ tab }) =>
    tab.syncId === undefined ? "local" : "shared",
  )
  const known = new Map(shared.map(({ tab }) => [tab.syncId, tab]))
  const untaken = new Set(shared.map(({ tab }) => tab))
  const staying = Map.groupBy(local, ({ parent }) => (isFolder(sidebar, parent) ? parent : null))

  const nodeOf = (node: SyncedNode): PinnedNode => {
    if (node._tag === "Folder") return folderNode(node.id, node.name, levelOf(node.id), node.collapsed)
    const same = known.get(node.id)
    const tab = same?.pinnedUrl === node.url ? same : add(node.url)
    untaken.delete(tab)
    Object.assign(tab, { syncId: node.id, pinnedUrl: node.url, name: node.name })
    return tabNode(tab.id)
  }

  const levelOf = (parent: FolderId | null): PinnedTree => {
    const level = (children.get(parent) ?? []).map(nodeOf)
    for (const { tab, index } of staying.get(parent) ?? []) level.splice(index, 0, tabNode(tab.id))
    return level
  }

  const tree = levelOf(null)
  for (const tab of untaken) tab.syncId = undefined
  return { _tag: "SyncPins", tree, removed: new Set([...untaken].map(({ id }) => id)) }
}
