export {
  childrenOf,
  describe,
  dissolveFolder,
  findFolder,
  folderNode,
  foldersOf,
  gatherTabs,
  holds,
  insertNode,
  mapFolder,
  moveNode,
  moveTab,
  moveTabs,
  type PinnedNode,
  type PinnedTree,
  type PlacedTab,
  parentOf,
  placeInPath,
  placeInZone,
  RANK,
  removeNode,
  savedOfTree,
  settle,
  sidebarOrder,
  tabNode,
  tabsOf,
  treeOfSaved,
  trimHistory,
  withoutTab,
  withZone,
} from "@ferrune/protocol"
export type { StoreAction } from "./action.ts"
export * from "./closed-tabs.ts"
export { groupTabs, reduce } from "./reduce.ts"
export { keepSplitsWhole, placeSplitInTree, settlePinned, siblingsInTree } from "./settle.ts"
export { splitTab } from "./split-tab.ts"
export { leaveSplit } from "./splits.ts"
export { type BrowserStoreState, pinCount, shownIdsOf, zoneOf } from "./state.ts"
export * from "./store.ts"
