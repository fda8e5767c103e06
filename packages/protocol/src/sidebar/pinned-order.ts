import type { TabId } from "../identifiers.ts"
import { insertNode, type PinnedNode, type PinnedTree, tabNode, tabsOf } from "./pinned-tree.ts"
import { type PlacedTab, sidebarOrder, type TabOrder } from "./tab-order.ts"

/** Drops the tabs that are not pinned, and the repeats of those that are. Emptied folders stay. */
const pruned = (tree: PinnedTree, pinned: ReadonlyArray<TabId>): PinnedTree => {
  const awaited = new Set(pinned)
  const visit = (nodes: PinnedTree): PinnedTree =>
    nodes.flatMap((node): PinnedNode | PinnedTree => {
      if (node._tag === "Folder") return { ...node, children: visit(node.children) }
      return awaited.delete(node.id) ? node : []
    })
  return visit(tree)
}

/** Inserts after the tab, or after the outermost folded folder around it, so that the new node can be seen. */
const insertAfter = (tree: PinnedTree, previous: TabId, added: PinnedNode): PinnedTree | undefined => {
  for (const [at, node] of tree.entries()) {
    if (node.id === previous) return tree.toSpliced(at + 1, 0, added)
    if (node._tag === "Tab") continue
    const children = insertAfter(node.children, previous, added)
    if (children === undefined) continue
    return node.collapsed ? tree.toSpliced(at + 1, 0, added) : tree.with(at, { ...node, children })
  }
  return undefined
}

/** A newly pinned tab follows the pinned tab before it; the first and the last go to the top level. */
const place = (tree: PinnedTree, pinned: ReadonlyArray<TabId>, at: number): PinnedTree => {
  const [previous, id] = [pinned[at - 1], pinned[at]]
  if (id === undefined) return tree
  const node = tabNode(id)
  if (previous === undefined) return insertNode(tree, null, 0, node)
  const beside = at === pinned.length - 1 ? undefined : insertAfter(tree, previous, node)
  return beside ?? insertNode(tree, null, Number.POSITIVE_INFINITY, node)
}

const completed = (tree: PinnedTree, pinned: ReadonlyArray<TabId>): PinnedTree => {
  const present = new Set(tabsOf(tree))
  return pinned.reduce((grown, id, at) => (present.has(id) ? grown : place(grown, pinned, at)), tree)
}

/** Makes the tree hold exactly the pinned tabs of the order, and the order follow the tree. */
export const settle = (tree: PinnedTree, order: TabOrder): { readonly tree: PinnedTree; readonly order: TabOrder } => {
  const pinned = order.filter((row) => row.zone === "Pinned").map((row) => row.id)
  const settled = completed(pruned(tree, pinned), pinned)
  const rows = tabsOf(settled).map((id): PlacedTab => ({ id, zone: "Pinned" }))
  return { tree: settled, order: sidebarOrder([...order.filter((row) => row.zone !== "Pinned"), ...rows]) }
}
