import type { SidebarTab, TabsForExtensions } from "@ferrune/engine"
import { Emitter, type NativePage, type NativePageEvent } from "@ferrune/platform"
import { Numbered } from "./numbered.ts"
import { Pins } from "./pins.ts"

const NO_GROUP = -1

/** What extensions know under one id: a tab, which may sleep, or a page beside the tabs, such as a preview. */
export interface ExtensionTab {
  readonly id: number
  readonly page: NativePage | undefined
  readonly row: SidebarTab | undefined
}

export interface AwakeTab extends ExtensionTab {
  readonly page: NativePage
}

/** What `tabs.onUpdated` tells. */
export interface TabChange {
  readonly status?: "loading" | "complete" | "unloaded"
  readonly url?: string
  readonly title?: string
  readonly favIconUrl?: string
  readonly audible?: boolean
  readonly mutedInfo?: { readonly muted: boolean }
  readonly pinned?: boolean
  readonly discarded?: boolean
  readonly groupId?: number
}

type Order = ReturnType<TabsForExtensions["order"]>

export interface Place {
  readonly index: number
  readonly isPinned: boolean
}

const NOWHERE: Place = { index: -1, isPinned: false }
const ALONE: Place = { index: 0, isPinned: false }

interface TabsEvents {
  /** It shows another document. */
  readonly left: NativePage
  /** A page says something new, as the sidebar may not know yet. */
  readonly updated: { readonly tab: AwakeTab; readonly change: TabChange }
  readonly zoomed: { readonly tab: AwakeTab; readonly from: number; readonly to: number }
  readonly gone: NativePage
  /** What had a window of its own is a tab of the sidebar again. */
  readonly returned: NativePage
  /** The user turned to it. */
  readonly pressed: NativePage
}

/** Sleeping tabs get ids that no page has. */
const FIRST_OWN_ID = 2 ** 30

/** The pages of one partition and the tabs of its profile, as its extensions see them. */
export class Tabs extends Emitter<TabsEvents> {
  readonly isPrivate: boolean
  readonly #sidebar: TabsForExtensions
  readonly #pages = new Map<number, NativePage>()
  readonly #favicons = new WeakMap<NativePage, string>()
  /** What was last told of each page. */
  readonly #addresses = new WeakMap<NativePage, string>()
  /** A tab keeps its id while its pages come and go. */
  readonly #ids = new Map<string, number>()
  readonly #tabsOfIds = new Map<number, string>()
  readonly #groups = new Numbered()
  readonly #places = new WeakMap<Order, ReadonlyMap<string, Place>>()
  /** Those of tabs that moved to windows of their own. */
  readonly moved = new WeakSet<NativePage>()
  readonly pins: Pins
  #lastOwnId = FIRST_OWN_ID

  constructor(isPrivate: boolean, sidebar: TabsForExtensions) {
    super()
    this.isPrivate = isPrivate
    this.#sidebar = sidebar
    this.pins = new Pins(sidebar, () => this.places)
  }

  /** In the order of the sidebar. */
  get listed(): ReadonlyArray<ExtensionTab> {
    return this.#sidebar.order().flatMap(({ id }) => this.ofRow(id) ?? [])
  }

  /** The sidebar's tabs, asleep or awake, and the pages beside them. */
  get all(): ReadonlyArray<ExtensionTab> {
    const beside = [...this.#pages.values()].map((page) => this.ofPage(page)).filter(({ row }) => row === undefined)
    return [...this.listed, ...beside]
  }

  get active(): AwakeTab | undefined {
    const id = this.#sidebar.active()
    const tab = id === null ? undefined : this.ofRow(id)
    return tab?.page && { ...tab, page: tab.page }
  }

  /** What the window holds that the user is in: all tabs, or the one page of a small window. */
  get inFront(): ReadonlyArray<ExtensionTab> {
    const hasFocus = ({ isPopup, view }: NativePage) => (isPopup ? view.isFocused : view.window?.hasFocus)
    const page = this.#pages.values().find((page) => hasFocus(page) && this.#isAlone(this.ofPage(page)))
    return page ? [this.ofPage(page)] : this.listed
  }

  /** The page that the user is in. */
  get inHand(): AwakeTab | undefined {
    const tab = this.inFront.find((one) => this.isActive(one))
    return tab?.page && { ...tab, page: tab.page }
  }

  /** The sidebar's tabs, and the pages of small windows. */
  get inWindows(): ReadonlyArray<ExtensionTab> {
    return this.all.filter((tab) => tab.row !== undefined || this.#isAlone(tab))
  }

  #isAlone({ page, row }: ExtensionTab): boolean {
    if (page?.isPopup) return true
    const window = page?.view.window
    return row === undefined && window !== undefined && window !== this.active?.page.view.window
  }

  find(id: number): ExtensionTab | undefined {
    const tab = this.ofRow(this.#tabsOfIds.get(id) ?? "")
    if (tab) return tab
    const page = this.#pages.values().find(({ tabId }) => tabId === id)
    return page && this.ofPage(page)
  }

  /** Fails as extensions expect it. */
  known(id: number): ExtensionTab {
    const tab = this.find(id)
    if (tab === undefined) throw new Error(`No tab with id: ${id}.`)
    return tab
  }

  /** For what only a tab of the sidebar has. */
  inSidebar(id: number): ExtensionTab & { readonly row: SidebarTab } {
    const { row, ...tab } = this.known(id)
    if (row === undefined) throw new Error(`No tab with id: ${id}.`)
    return { ...tab, row }
  }

  /** For what only a page can answer. */
  get(id: number): AwakeTab {
    const { page, ...tab } = this.known(id)
    if (page === undefined) throw new Error(`The tab with id ${id} is discarded.`)
    return { ...tab, page }
  }

  pageWith(id: number): NativePage | undefined {
    return this.#pages.get(id)
  }

  ofPage(page: NativePage): AwakeTab {
    const id = this.#sidebar.ofPage(page.id)
    const tab = id === undefined ? undefined : this.ofRow(id)
    return { id: tab?.id ?? page.tabId, row: tab?.row, page }
  }

  /** The id by which extensions know what the page belongs to. */
  idOf(page: NativePage): number {
    const row = this.#sidebar.ofPage(page.id)
    return row === undefined ? page.tabId : this.#idOfRow(row, page.tabId)
  }

  #idOfRow(row: string, ofPage: number | undefined): number {
    const known = this.#ids.get(row)
    if (known !== undefined) return known
    const id = ofPage ?? ++this.#lastOwnId
    this.#ids.set(row, id)
    this.#tabsOfIds.set(id, row)
    return id
  }

  /** The page's tab has moved to a window of its own. */
  keepId(page: NativePage, id: number): void {
    this.moved.add(page)
    page.tabId = id
    this.track(page)
  }

  /** The tab is closed for good. */
  forget(row: string): void {
    const id = this.#ids.get(row) ?? 0
    // Another row may have it by now.
    if (this.#tabsOfIds.get(id) === row) this.#tabsOfIds.delete(id)
    this.#ids.delete(row)
  }

  groupIdOf(group: string | null | undefined): number {
    if (group === null || group === undefined) return NO_GROUP
    return this.#groups.of(group)
  }

  /** Any page that can be reached. */
  track(page: NativePage): void {
    if (this.#pages.has(page.id)) return
    this.#pages.set(page.id, page)
    page.tabId = this.idOf(page)
    page.on("event", (event) => {
      if (event._tag === "Destroyed") return this.remove(page)
      if (event._tag === "MouseDown") return this.emit("pressed", page)
      if (event._tag === "Navigated") this.emit("left", page)
      if (event._tag === "StoppedLoading") return void this.#tellLoaded(page)
      for (const change of this.#changesOf(page, event)) this.emit("updated", { tab: this.ofPage(page), change })
    })
    page.on("zoomed", ({ from, to }) => this.emit("zoomed", { tab: this.ofPage(page), from, to }))
  }

  remove(page: NativePage): void {
    if (this.#pages.delete(page.id)) this.emit("gone", page)
  }

  isActive(tab: ExtensionTab): boolean {
    return tab.row ? tab.row.id === this.#sidebar.active() : this.#isAlone(tab)
  }

  placeOf(tab: ExtensionTab): Place {
    if (this.#isAlone(tab)) return ALONE
    return this.places.get(tab.row?.id ?? "") ?? NOWHERE
  }

  /** Of every tab in the sidebar, in its order. */
  get places(): ReadonlyMap<string, Place> {
    const order = this.#sidebar.order()
    const known = this.#places.get(order)
    if (known) return known
    const places = new Map(order.map(({ id, zone }, index) => [id, { index, isPinned: zone !== "Today" }]))
    this.#places.set(order, places)
    this.pins.moved(places)
    return places
  }

  /** To another address, which never becomes that of a pin. */
  lead({ page, row }: ExtensionTab, url: string): void {
    if (row) this.#sidebar.load(row.id, url)
    else void page?.load(url, false)
  }

  openerOf({ row }: ExtensionTab): ExtensionTab | undefined {
    return row?.opener ? this.ofRow(row.opener) : undefined
  }

  urlOf({ page, row }: ExtensionTab): string {
    return page?.isOpeners ? "about:blank" : page?.here || (row?.url ?? "")
  }

  titleOf({ page, row }: ExtensionTab): string {
    return page?.title || (row?.title ?? "")
  }

  faviconOf({ page, row }: ExtensionTab): string | undefined {
    return (page && this.#favicons.get(page)) ?? row?.favicon ?? undefined
  }

  ofRow(row: string): ExtensionTab | undefined {
    const found = this.#sidebar.find(row)
    if (found === undefined) return undefined
    const page = found.page === undefined ? undefined : this.#pages.get(found.page)
    return { id: this.#idOfRow(row, page?.tabId), page, row: found }
  }

  /** The document's title may still be on its way, and extensions read it then. */
  async #tellLoaded(page: NativePage): Promise<void> {
    const document = page.frame?.tree.main.document
    await document?.parsed
    if (document?.isHere === false || page.isLoading || page.isDestroyed) return
    this.emit("updated", { tab: this.ofPage(page), change: { status: "complete" } })
  }

  #changesOf(page: NativePage, event: NativePageEvent): ReadonlyArray<TabChange> {
    switch (event._tag) {
      case "Navigated": {
        const isReload = this.#addresses.get(page) === event.url
        this.#addresses.set(page, event.url)
        this.#favicons.delete(page)
        return [{ status: "loading", ...(isReload ? {} : { url: event.url }) }]
      }
      case "NavigatedInPage": {
        if (!event.mainFrame) return []
        this.#addresses.set(page, event.url)
        const start = { status: "loading", url: event.url } as const
        return page.isLoading ? [start] : [start, { status: "complete" }]
      }
      case "TitleChanged":
        return [{ title: event.title }]
      case "FaviconsChanged": {
        const [favicon] = event.favicons
        if (favicon === undefined) return []
        this.#favicons.set(page, favicon)
        return [{ favIconUrl: favicon }]
      }
      case "AudioChanged":
        return [{ audible: event.audible }]
      default:
        return []
    }
  }
}
