import type { ClosedPage } from "@ferrune/engine"
import { CHROMIUM_PAGE, leadsOutside } from "@ferrune/platform/shared/outside-address.ts"
import { withoutFragment } from "@ferrune/platform/shared/without-fragment.ts"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { handTarget, type Target } from "./injection.ts"
import { partOf } from "./part.ts"
import { checkDestination, handTab, type TabHandle } from "./tab-handle.ts"
import type { ExtensionTab } from "./tabs.ts"
import { tellClosedTab } from "./told-tabs.ts"
import type { WholePartition } from "./whole-partition.ts"

export type CallerTabs = ReturnType<typeof handTabs>

/** The tabs of a partition in the hands of one extension, whose calling document may lie in one of them. */
export const handTabs = (partition: WholePartition, extension: LoadedExtension, around: ExtensionTab | undefined) => {
  const { tabs, worlds, handlers, profile } = partition
  const hand = ({ id }: ExtensionTab): TabHandle => handTab(partition, extension, id)
  const ifAny = (tab: ExtensionTab | undefined) => tab && hand(tab)
  /** Fails as extensions expect it. */
  const get = (id: number) => hand(tabs.known(id))
  /** In the window that the user is in. */
  const active = () => ifAny(tabs.inHand)

  /** Those that may come into a group, or leave one. */
  const rowsOf = (ids: ReadonlyArray<number>): ReadonlyArray<string> =>
    ids.map((id) => {
      const tab = tabs.inSidebar(id)
      tabs.pins.check(tab)
      return tab.row.id
    })

  return {
    get,
    find: (id: number) => ifAny(tabs.find(id)),
    active,
    /** Many functions take the active tab when none is named. */
    named: (id: number | null | undefined): TabHandle => {
      const tab = typeof id === "number" ? get(id) : active()
      if (tab === undefined) throw new Error("There is no active tab.")
      return tab
    },
    /** The one that shows the calling document. */
    own: () => ifAny(around),
    listed: () => {
      const moved = extension.windows.tabs.flatMap((id) => tabs.find(id) ?? []).filter(({ row }) => row === undefined)
      return [...tabs.listed, ...moved].map(hand)
    },
    /** Also in small windows: what none shows, extensions take for unused, and clear its sign-in. */
    everywhere: () => tabs.inWindows.map(hand),
    /** Wherever in that document. */
    showing: (address: string) => {
      const document = withoutFragment(address)
      return ifAny(tabs.listed.find((tab) => withoutFragment(tabs.urlOf(tab)) === document))
    },
    /** In the window that the user is in. */
    inFront: () => tabs.inFront.map(hand),
    /** The awake one that the user hasn't looked at for longest. */
    oldest: () => {
      const candidates = tabs.listed.filter(({ row, page }) => page && row && row.id !== profile.tabs.active())
      return ifAny(candidates.toSorted((a, b) => (a.row?.lastShown ?? 0) - (b.row?.lastShown ?? 0))[0])
    },
    /** No tab can show it. The active one stays as it is, and asks. */
    isOutside: (url: string) => leadsOutside(url) && !CHROMIUM_PAGE.test(url),
    /** Fails where the extension may lead no page. */
    checkDestination: (url: string) => checkDestination(partition, extension, url),
    open: (address: string, isActive: boolean) => hand(tabs.ofPage(handlers.createTab(address, isActive))),
    /** In a page that no tab shows and nobody is asked anything in. */
    openUnseen: (address: string) => {
      const page = handlers.createUnseen()
      return { id: tabs.idOf(page), loaded: page.load(address), close: () => page.close() }
    },
    /** Gives what is new. A tab that moves to a window of its own keeps its id. */
    openWindow: (addresses: ReadonlyArray<string>, moving: number | undefined): ReadonlyArray<TabHandle> => {
      const moved = moving === undefined ? undefined : tabs.known(moving)
      if (moved) tabs.pins.check(moved)
      const before = new Set(tabs.places.keys())
      const page = handlers.createWindow(addresses, moved?.row?.id)
      if (page && page !== moved?.page && moving !== undefined) tabs.keepId(page, moving)
      const added = tabs.listed.filter(({ row }) => row && !before.has(row.id))
      return [...(page ? [tabs.ofPage(page)] : []), ...added].map(hand)
    },
    tellClosed: (closed: ClosedPage) => tellClosedTab(tabs, closed, extension),
    reopen: (closed: ClosedPage) => ifAny(tabs.ofRow(profile.closedTabs.reopen(closed) ?? "")),
    /** Gives the id of the group, which is new when none is named. */
    group: (ids: ReadonlyArray<number>, group?: string) => tabs.groupIdOf(profile.groups.add(rowsOf(ids), group)),
    ungroup: (ids: ReadonlyArray<number>) => profile.groups.leave(rowsOf(ids)),
    /** Where code or styles are to go. Fails when the extension may not reach that. */
    target: (target: Target) => handTarget(partition, extension, target),
    /** The extension's parts in all pages. */
    parts: () => worlds.of(extension).map((world) => partOf(partition, world)),
  }
}
