export {
  childrenOf,
  describe,
  dissolveFolder,
  findFolder,
  folderNode,
  foldersOf,
  holds,
  insertNode,
  mapFolder,
  moveNode,
  type PinnedNode,
  type PinnedTree,
  type PlacedTab,
  parentOf,
  placeInPath,
  placeInZone,
  removeNode,
  savedOfTree,
  tabNode,
  tabsOf,
  treeOfSaved,
} from "@ferrune/protocol"
export type { StoreAction } from "./action.ts"
export * from "./closed-tabs.ts"
export { type BrowserStoreState, pinCount, shownIdsOf, zoneOf } from "./state.ts"
export * from "./store.ts"
