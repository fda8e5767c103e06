/*
 * Builds the sidebar menu of one tab from its zone, the folder that holds it and its split, and
 * shows it at the given point. Which items are offered is settled while the menu is built; their
 * actions run later, when the user picks one, and go through the tabs core by the tab's id or
 * profile.
 */
import type { MenuItem } from "@ferrune/engine"
import {
  childrenOf,
  type FolderId,
  foldersOf,
  holds,
  levelOf,
  MAX_SPLIT_TABS,
  splitOf,
  type TabId,
  type TabZone,
} from "@ferrune/protocol"
import type { Cores } from "../../cores.ts"
import type { ProfileRecord, TabRecord } from "../../state/records.ts"
import { urlOf } from "../../tabs/browser-model.ts"
import { folderPath } from "../../tabs/sidebar/folders.ts"
import { action, inGroups } from "./menu-items.ts"

/**
 * As a position it lies past every index, so the moved tab goes last in its zone.
 */
const END = Number.POSITIVE_INFINITY

/** The menu of a tab in the sidebar. */
export const makeTabMenu = (browser: Cores) => {
  // Undefined for a null id or one that has no row in the profile's order.
  const zoneOf = (owner: ProfileRecord, id: string | null) => owner.order.find((row) => row.id === id)?.zone

  // One entry serves both ways: a tab already in the other zone is offered the way back to Today,
  // any other tab the way in.
  const zoneItem = ({ id }: TabRecord, zone: TabZone, other: TabZone, [leave, enter]: readonly [string, string]) =>
    zone === other
      ? action(leave, () => browser.tabs.move(id, "Today", END))
      : action(enter, () => browser.tabs.move(id, other, END))

  const addToNewFolder = ({ id, profile }: TabRecord) => {
    // The folder takes the tab's own place: the third of its siblings gives index 2 under the same
    // parent. A tab outside the pinned tree has no level, so the folder goes to index 0 at the
    // top. If the tab is in a split, all tabs of the split go in together.
    const level = levelOf(profile.pinnedTree, id)
    const index = level?.siblings.findIndex((node) => node.id === id) ?? 0
    browser.tabs.createFolder(profile, level?.parent ?? null, index, splitOf(profile.splits, id)?.tabs ?? [id])
  }

  const moveToFolder = ({ id, profile }: TabRecord, holder: FolderId | null): ReadonlyArray<MenuItem> => {
    const tree = profile.pinnedTree
    const items = foldersOf(tree).map(
      (folder): MenuItem => ({
        _tag: "Action",
        label: folderPath(tree, folder.id),
        checked: folder.id === holder,
        // The children are counted when the item is chosen, not when the menu is built, so the tab
        // lands behind those there by then. Choosing the checked folder does nothing.
        run: () => {
          if (folder.id !== holder)
            browser.tabs.movePinned(id, folder.id, childrenOf(profile.pinnedTree, folder.id)?.length ?? 0)
        },
      }),
    )
    return items.length === 0 ? [] : [{ _tag: "Submenu", label: "Move to Folder", items }]
  }

  /** The tab comes to stand right after the outermost folder around it. */
  const leaveFolder = ({ id, profile }: TabRecord) => {
    // Only the top level is searched, however deep the tab lies. With the folder at index 1, the
    // tab goes to index 2.
    const outermost = profile.pinnedTree.findIndex((node) => node._tag === "Folder" && holds([node], node.id, id))
    browser.tabs.movePinned(id, null, outermost + 1)
  }

  const placeItems = (tab: TabRecord, zone: TabZone): ReadonlyArray<MenuItem> => {
    const holder = levelOf(tab.profile.pinnedTree, tab.id)?.parent ?? null
    return [
      zoneItem(tab, zone, "Favorite", ["Remove from Favorites", "Add to Favorites"]),
      zoneItem(tab, zone, "Pinned", ["Unpin Tab", "Pin Tab"]),
      action("Add to New Folder", () => addToNewFolder(tab)),
      ...moveToFolder(tab, holder),
      ...(holder === null ? [] : [action("Remove from Folder", () => leaveFolder(tab))]),
      ...(zone === "Today" ? [] : [action("Rename Tab…", () => browser.tabs.renameLater(tab.id))]),
    ]
  }

  const moveToProfile = (tab: TabRecord): ReadonlyArray<MenuItem> => {
    // Private tabs are not offered to other profiles, nor, below, are private profiles offered as
    // a goal.
    if (tab.profile.private) return []
    const others = browser.profiles.all.filter((profile) => profile !== tab.profile && !profile.private)
    const move = async (profile: ProfileRecord) => {
      // The tab may vanish while the user is being asked, so it is looked up again after the wait.
      // The new tab is opened before the old one closes, and gets just the address.
      if (!(await browser.tabs.mayClose([tab.id])) || !browser.tabs.has(tab.id)) return
      browser.tabs.open(profile, urlOf(tab), true, "Today")
      browser.tabs.close(tab.id, false)
    }
    const items = others.map((profile) => action(profile.name, () => void move(profile)))
    return items.length === 0 ? [] : [{ _tag: "Submenu", label: "Move to Profile", items }]
  }

  const maySplit = ({ id, profile }: TabRecord, zone: TabZone) => {
    // With no active tab there is no zone, and so nothing to split with.
    const active = zoneOf(browser.profiles.shown, browser.profiles.shown.activeTabId)
    const isFree = profile === browser.profiles.shown && zone !== "Favorite" && !browser.tabs.isShown(id)
    return isFree && active !== undefined && active !== "Favorite" && browser.tabs.shown().length < MAX_SPLIT_TABS
  }

  const splitItems = (tab: TabRecord, zone: TabZone): ReadonlyArray<MenuItem> => {
    const split = splitOf(tab.profile.splits, tab.id)
    return [
      ...(maySplit(tab, zone) ? [action("Open in Split View", () => browser.tabs.splitWith(tab.id, "Right"))] : []),
      ...(split ? [action("Separate Split View", () => browser.tabs.separateSplit(tab.profile, split.id))] : []),
    ]
  }

  return {
    tabMenu: (id: TabId, x: number, y: number) => {
      const tab = browser.tabs.get(id)
      const zone = tab && zoneOf(tab.profile, id)
      // An id that is unknown, or has no row in the order, brings up no menu.
      if (!tab || !zone) return
      const items = inGroups(
        placeItems(tab, zone),
        [
          action("Copy Link", () => browser.desktop.writeText(urlOf(tab))),
          action("Duplicate", () => browser.tabs.open(tab.profile, urlOf(tab), true, "Today")),
          ...moveToProfile(tab),
        ],
        splitItems(tab, zone),
        [action("Close Tab", () => browser.tabs.closeAsking(id, true))],
      )
      browser.overlays.showMenu("Tab", items, x, y)
    },
  }
}
