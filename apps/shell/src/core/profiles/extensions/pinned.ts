/*
 * Turns the favourites and the pinned tree of a profile into plain rows for extensions. The
 * returned function reads the profile at each call.
 */
import type { PinnedRow } from "@ferrune/engine"
import type { PinnedNode, TabId } from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import type { ProfileRecord } from "../../state/records.ts"
import { urlOf } from "../../tabs/browser-model.ts"

/** What the user keeps in the sidebar: the favourites, and the pinned tabs in their folders. */
export const pinnedOf = (browser: Cores, owner: () => ProfileRecord) => {
  // A list of one or none, so that flatMap leaves out ids whose tab is gone. The user's own name
  // for a tab comes before its title.
  const rowOf = (id: TabId): ReadonlyArray<PinnedRow> => {
    const tab = browser.tabs.get(id)
    return tab ? [{ id, title: tab.name ?? tab.title, url: urlOf(tab) }] : []
  }
  const rowsOf = (node: PinnedNode): ReadonlyArray<PinnedRow> =>
    node._tag === "Tab" ? rowOf(node.id) : [{ id: node.id, title: node.name, children: node.children.flatMap(rowsOf) }]
  return () => ({
    favorites: owner()
      .order.filter(({ zone }) => zone === "Favorite")
      .flatMap(({ id }) => rowOf(id)),
    pinned: owner().pinnedTree.flatMap(rowsOf),
  })
}
