/*
 * Keeps one record for each page of a partition and turns the page's native events into the tab
 * events that extensions are told of. A page comes in through `track`, which `add` and `select`
 * also go through, so it can be known, and even active, before it is listed. From then on its
 * events change the record and are passed on as `updated`, until its destruction or a call of
 * `remove` drops it.
 */
import { Emitter, type NativePage, type NativePageEvent } from "@ferrune/platform"
import type { LoadedExtension } from "./loaded-extension.ts"

/** Chromium has no window of its own for a tab, and all tabs of a profile are in one. */
export const MAIN_WINDOW = 1

export interface TrackedPage {
  readonly page: NativePage
  /** Extensions see it among the tabs. Cards and previews are only reached by their id. */
  isListed: boolean
  isActive: boolean
  favicon: string | undefined
  lastAccessed: number
  readonly opener: number | undefined
}

export interface TabChange {
  readonly status?: "loading" | "complete"
  readonly url?: string
  readonly title?: string
  readonly favIconUrl?: string
  readonly audible?: boolean
  readonly mutedInfo?: { readonly muted: boolean }
}

interface TabsEvents {
  readonly created: TrackedPage
  readonly activated: TrackedPage
  readonly removed: TrackedPage
  readonly updated: { readonly tab: TrackedPage; readonly change: TabChange }
}

/**
 * Besides translating the event, this keeps `tab.favicon` up to date, so it has to run once for
 * each event. Undefined means that there is nothing to tell extensions.
 */
const changeOf = (tab: TrackedPage, event: NativePageEvent): TabChange | undefined => {
  switch (event._tag) {
    case "StartedLoading":
      return { status: "loading" }
    case "StoppedLoading":
      return { status: "complete" }
    case "Navigated":
      // The icon belonged to the page that was left; without this, the new page would be described
      // with it until its own icons are known.
      tab.favicon = undefined
      return { status: "loading", url: event.url }
    case "NavigatedInPage":
      // A frame that moves within its own document doesn't change the address of the tab.
      return event.mainFrame ? { url: event.url } : undefined
    case "TitleChanged":
      return { title: event.title }
    case "FaviconsChanged":
      tab.favicon = event.favicons[0]
      return tab.favicon === undefined ? undefined : { favIconUrl: tab.favicon }
    case "AudioChanged":
      return { audible: event.audible }
    default:
      return undefined
  }
}

/** The pages of one partition, as its extensions see them. */
export class Tabs extends Emitter<TabsEvents> {
  readonly isPrivate: boolean
  readonly #pages = new Map<number, TrackedPage>()

  constructor(isPrivate: boolean) {
    super()
    this.isPrivate = isPrivate
  }

  get all(): ReadonlyArray<TrackedPage> {
    return [...this.#pages.values()]
  }

  get listed(): ReadonlyArray<TrackedPage> {
    return this.all.filter(({ isListed }) => isListed)
  }

  get active(): TrackedPage | undefined {
    // Looks among listed tabs only: while a selected page isn't listed, there is no active tab,
    // since `select` has cleared the others.
    return this.listed.find(({ isActive }) => isActive)
  }

  find(id: number): TrackedPage | undefined {
    return this.#pages.get(id)
  }

  /** Fails as extensions expect it. */
  get(id: number): TrackedPage {
    const tab = this.#pages.get(id)
    if (tab === undefined) throw new Error(`No tab with id: ${id}.`)
    return tab
  }

  /** Any page that can be reached. */
  track(page: NativePage): TrackedPage {
    const known = this.#pages.get(page.id)
    // A second record would also mean a second listener, and each change would be told twice.
    if (known) return known
    const tab: TrackedPage = {
      page,
      isListed: false,
      isActive: false,
      favicon: undefined,
      lastAccessed: Date.now(),
      opener: undefined,
    }
    this.#pages.set(page.id, tab)
    page.on("event", (event) => {
      if (event._tag === "Destroyed") return this.remove(page)
      const change = changeOf(tab, event)
      if (change) this.emit("updated", { tab, change })
    })
    return tab
  }

  /** A page becomes a tab. */
  add(page: NativePage): void {
    const tab = this.track(page)
    if (tab.isListed) return
    tab.isListed = true
    this.emit("created", tab)
  }

  select(page: NativePage): void {
    const tab = this.track(page)
    if (tab.isActive) return
    // One pass marks the new tab and clears the rest, so at most one page is active.
    for (const other of this.all) other.isActive = other === tab
    tab.lastAccessed = Date.now()
    this.emit("activated", tab)
  }

  remove(page: NativePage): void {
    const tab = this.#pages.get(page.id)
    if (tab === undefined) return
    // Deleted before the event goes out, so listeners no longer find the tab by its id and have to
    // use the record they are given.
    this.#pages.delete(page.id)
    this.emit("removed", tab)
  }

  /** Only extensions that may know where the user is are told. */
  describe(tab: TrackedPage, extension: LoadedExtension): object {
    const { page, isActive, favicon, lastAccessed, opener } = tab
    const { bounds } = page.view
    // `index` counts listed tabs only; a page that isn't listed, or is already removed, gets -1.
    return {
      id: page.id,
      index: this.listed.indexOf(tab),
      windowId: MAIN_WINDOW,
      active: isActive,
      highlighted: isActive,
      selected: isActive,
      pinned: false,
      audible: page.isAudible,
      mutedInfo: { muted: page.isMuted },
      autoDiscardable: true,
      discarded: false,
      frozen: false,
      incognito: this.isPrivate,
      groupId: -1,
      splitViewId: -1,
      status: page.isLoading ? "loading" : "complete",
      width: bounds.width,
      height: bounds.height,
      lastAccessed,
      ...(opener === undefined ? {} : { openerTabId: opener }),
      ...(this.maySee(tab, extension)
        ? { url: page.url, title: page.title, ...(favicon === undefined ? {} : { favIconUrl: favicon }) }
        : {}),
    }
  }

  /**
   * Decides whether address, title and icon are told: either the extension holds the "tabs"
   * permission, or it reaches this very page at its current address.
   */
  maySee({ page }: TrackedPage, extension: LoadedExtension): boolean {
    return extension.has("tabs") || extension.reachesPage(page.id, page.url)
  }
}
