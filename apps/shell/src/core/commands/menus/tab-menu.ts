import type { MenuItem } from "@ferrune/engine"
import {
  childrenOf,
  type FolderId,
  foldersOf,
  holds,
  levelOf,
  MAX_SPLIT_TABS,
  splitOf,
  type TabZone,
} from "@ferrune/protocol"
import type { BrowserContext } from "../../context.ts"
import type { CommandOperations } from "../../operations.ts"
import type { ProfileRecord, TabRecord } from "../../state/records.ts"
import { urlOf } from "../../tabs/browser-model.ts"
import { isShown, shownTabs } from "../../tabs/shown-tabs.ts"
import { action, inGroups } from "./menu-items.ts"

const END = Number.POSITIVE_INFINITY

/** The menu of a tab in the sidebar. */
export const makeTabMenu = (browser: BrowserContext): Pick<CommandOperations, "tabMenu"> => {
  const zoneOf = (owner: ProfileRecord, id: string | null) => owner.order.find((row) => row.id === id)?.zone

  const zoneItem = ({ id }: TabRecord, zone: TabZone, other: TabZone, [leave, enter]: readonly [string, string]) =>
    zone === other
      ? action(leave, () => browser.move(id, "Today", END))
      : action(enter, () => browser.move(id, other, END))

  const addToNewFolder = ({ id, profile }: TabRecord) => {
    const level = levelOf(profile.pinnedTree, id)
    const index = level?.siblings.findIndex((node) => node.id === id) ?? 0
    browser.createFolder(profile, level?.parent ?? null, index, splitOf(profile.splits, id)?.tabs ?? [id])
  }

  const moveToFolder = ({ id, profile }: TabRecord, holder: FolderId | null): ReadonlyArray<MenuItem> => {
    const tree = profile.pinnedTree
    const items = foldersOf(tree).map(
      (folder): MenuItem => ({
        _tag: "Action",
        label: browser.folderPath(tree, folder.id),
        checked: folder.id === holder,
        run: () => {
          if (folder.id !== holder)
            browser.movePinnedTab(id, folder.id, childrenOf(profile.pinnedTree, folder.id)?.length ?? 0)
        },
      }),
    )
    return items.length === 0 ? [] : [{ _tag: "Submenu", label: "Move to Folder", items }]
  }

  /** The tab comes to stand right after the outermost folder around it. */
  const leaveFolder = ({ id, profile }: TabRecord) => {
    const outermost = profile.pinnedTree.findIndex((node) => node._tag === "Folder" && holds([node], node.id, id))
    browser.movePinnedTab(id, null, outermost + 1)
  }

  const placeItems = (tab: TabRecord, zone: TabZone): ReadonlyArray<MenuItem> => {
    const holder = levelOf(tab.profile.pinnedTree, tab.id)?.parent ?? null
    return [
      zoneItem(tab, zone, "Favorite", ["Remove from Favorites", "Add to Favorites"]),
      zoneItem(tab, zone, "Pinned", ["Unpin Tab", "Pin Tab"]),
      action("Add to New Folder", () => addToNewFolder(tab)),
      ...moveToFolder(tab, holder),
      ...(holder === null ? [] : [action("Remove from Folder", () => leaveFolder(tab))]),
      ...(zone === "Today" ? [] : [action("Rename Tab…", () => browser.renameTabLater(tab.id))]),
    ]
  }

  const moveToProfile = (tab: TabRecord): ReadonlyArray<MenuItem> => {
    if (tab.profile.private) return []
    const others = browser.profiles.filter((profile) => profile !== tab.profile && !profile.private)
    const items = others.map((profile) =>
      action(profile.name, () => {
        browser.openTab(profile, urlOf(tab), true, "Today")
        browser.close(tab.id, false)
      }),
    )
    return items.length === 0 ? [] : [{ _tag: "Submenu", label: "Move to Profile", items }]
  }

  const maySplit = ({ id, profile }: TabRecord, zone: TabZone) => {
    const active = zoneOf(browser.profile, browser.profile.activeTabId)
    const isFree = profile === browser.profile && zone !== "Favorite" && !isShown(browser, id)
    return isFree && active !== undefined && active !== "Favorite" && shownTabs(browser).length < MAX_SPLIT_TABS
  }

  const splitItems = (tab: TabRecord, zone: TabZone): ReadonlyArray<MenuItem> => {
    const split = splitOf(tab.profile.splits, tab.id)
    return [
      ...(maySplit(tab, zone) ? [action("Open in Split View", () => browser.splitWithTab(tab.id, "Right"))] : []),
      ...(split ? [action("Separate Split View", () => browser.separateSplit(tab.profile, split.id))] : []),
    ]
  }

  return {
    tabMenu: (id, x, y) => {
      const tab = browser.tabs.get(id)
      const zone = tab && zoneOf(tab.profile, id)
      if (!tab || !zone) return
      const items = inGroups(
        placeItems(tab, zone),
        [
          action("Copy Link", () => browser.desktop.writeText(urlOf(tab))),
          action("Duplicate", () => browser.openTab(tab.profile, urlOf(tab), true, "Today")),
          ...moveToProfile(tab),
        ],
        splitItems(tab, zone),
        [action("Close Tab", () => browser.closeAsking(id, true))],
      )
      browser.overlays.showMenu("Tab", items, x, y)
    },
  }
}
