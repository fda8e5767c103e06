import type { ClosedPage } from "@ferrune/engine"
import type { LoadedExtension } from "../loaded-extension.ts"
import type { ExtensionTab } from "../tabs.ts"
import { InjectionTarget, type Target } from "./injection.ts"
import { Part } from "./part.ts"
import { TabHandle } from "./tab-handle.ts"
import type { WholePartition } from "./whole-partition.ts"

/** The tabs of a partition in the hands of one extension. */
export class CallerTabs {
  readonly #partition: WholePartition
  readonly #extension: LoadedExtension
  readonly #url: string | undefined

  /** With the address of the calling document. */
  constructor(partition: WholePartition, extension: LoadedExtension, url: string | undefined) {
    this.#partition = partition
    this.#extension = extension
    this.#url = url
  }

  #hand({ id }: ExtensionTab): TabHandle {
    return new TabHandle(this.#partition, this.#extension, id)
  }

  /** Fails as extensions expect it. */
  get(id: number): TabHandle {
    return this.#hand(this.#partition.tabs.known(id))
  }

  find(id: number): TabHandle | undefined {
    const tab = this.#partition.tabs.find(id)
    return tab && this.#hand(tab)
  }

  get active(): TabHandle | undefined {
    const { active } = this.#partition.tabs
    return active && this.#hand(active)
  }

  /** Many functions take the active tab when none is named. */
  named(id: number | null | undefined): TabHandle {
    const tab = typeof id === "number" ? this.get(id) : this.active
    if (tab === undefined) throw new Error("There is no active tab.")
    return tab
  }

  /** The one that shows the calling document. */
  get own(): TabHandle | undefined {
    const tab = this.#partition.tabs.listed.find(({ page }) => page?.url && page.url === this.#url)
    return tab && this.#hand(tab)
  }

  get listed(): ReadonlyArray<TabHandle> {
    return this.#partition.tabs.listed.map((tab) => this.#hand(tab))
  }

  /** In the window that the user is in. */
  get inFront(): ReadonlyArray<TabHandle> {
    return this.#partition.tabs.inFront.map((tab) => this.#hand(tab))
  }

  /** The awake one that the user hasn't looked at for longest. */
  get oldest(): TabHandle | undefined {
    const { tabs, profile } = this.#partition
    const candidates = tabs.listed.filter(({ row, page }) => page && row && row.id !== profile.tabs.active())
    const [tab] = candidates.toSorted((a, b) => (a.row?.lastShown ?? 0) - (b.row?.lastShown ?? 0))
    return tab && this.#hand(tab)
  }

  open(url: string, isActive: boolean): TabHandle {
    const { tabs, handlers } = this.#partition
    return this.#hand(tabs.ofPage(handlers.createTab(url, isActive)))
  }

  /** Gives what is new. A tab that moves to a window of its own keeps its id. */
  openWindow(urls: ReadonlyArray<string>, moving: number | undefined): ReadonlyArray<TabHandle> {
    const { tabs, handlers } = this.#partition
    const moved = moving === undefined ? undefined : tabs.known(moving)
    if (moved) tabs.checkPlace(moved)
    const before = new Set(tabs.places.keys())
    const page = handlers.createWindow(urls, moved?.row?.id)
    if (page && moving !== undefined) tabs.keepId(page, moving)
    const added = tabs.listed.filter(({ row }) => row && !before.has(row.id))
    return [...(page ? [tabs.ofPage(page)] : []), ...added].map((tab) => this.#hand(tab))
  }

  reopen(closed: ClosedPage): TabHandle | undefined {
    const { tabs, profile } = this.#partition
    const tab = tabs.ofRow(profile.closedTabs.reopen(closed) ?? "")
    return tab && this.#hand(tab)
  }

  /** Gives the id of the group, which is new when none is named. */
  group(ids: ReadonlyArray<number>, group?: string): number {
    const { tabs, profile } = this.#partition
    return tabs.groupIdOf(profile.groups.add(this.#movable(ids), group))
  }

  ungroup(ids: ReadonlyArray<number>): void {
    this.#partition.profile.groups.leave(this.#movable(ids))
  }

  #movable(ids: ReadonlyArray<number>): ReadonlyArray<string> {
    const { tabs } = this.#partition
    return ids.map((id) => {
      const tab = tabs.inSidebar(id)
      tabs.checkPlace(tab)
      return tab.row.id
    })
  }

  /** Where code or styles are to go. Fails when the extension may not reach that. */
  target(target: Target): InjectionTarget {
    return new InjectionTarget(this.#partition, this.#extension, target)
  }

  /** The extension's parts in all pages. */
  get parts(): ReadonlyArray<Part> {
    return this.#partition.worlds.of(this.#extension).map((world) => Part.of(this.#partition, world))
  }
}
