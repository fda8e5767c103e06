import { type Overlay, type PinnedTree, TabId, type TabZone } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import type { ProfileRecord, TabRecord } from "../state/records.ts"
import { live } from "./browser-model.ts"

/** What a tab is opened with. */
export interface NewPage {
  readonly url: string
  readonly title?: string | undefined
  readonly favicon?: string | null | undefined
  readonly name?: string | null | undefined
}

const leavesPageFocused = (overlay: Overlay | null): boolean =>
  overlay === null || overlay._tag === "PermissionPrompt" || overlay._tag === "SplitDrop"

export const makeOpening = (browser: Cores) => {
  let lastTabId = 0

  const makeRecord = (owner: ProfileRecord, zone: TabZone, page: NewPage): TabRecord => {
    const tab: TabRecord = {
      id: TabId.make(String(++lastTabId)),
      profile: owner,
      view: null,
      watcher: null,
      url: page.url,
      title: page.title ?? "",
      favicon: page.favicon ?? null,
      name: zone === "Today" ? null : (page.name ?? null),
      history: null,
      committed: null,
      visited: null,
      lastShown: browser.now(),
      heardAt: null,
      media: null,
      problem: null,
      waking: null,
      color: null,
    }
    browser.tabs.all.set(tab.id, tab)
    return tab
  }

  const add = (
    owner: ProfileRecord,
    zone: TabZone,
    page: NewPage,
    index: number = zone === "Today" ? 0 : Number.POSITIVE_INFINITY,
  ): TabRecord => {
    const tab = makeRecord(owner, zone, page)
    owner.dispatch({ _tag: "Insert", id: tab.id, zone, index })
    return tab
  }

  /** Adds sleeping tabs at the ends of their zones, however many; the answered tree has a place for the pinned ones. */
  const addAll = (
    owner: ProfileRecord,
    pages: ReadonlyArray<NewPage & { readonly zone: TabZone }>,
    arranged: (tabs: ReadonlyArray<TabRecord>) => PinnedTree,
  ): ReadonlyArray<TabRecord> => {
    const tabs = pages.map((page) => makeRecord(owner, page.zone, page))
    const rows = tabs.map(({ id }, at) => ({ id, zone: pages[at]?.zone ?? "Today" }))
    owner.dispatch({ _tag: "InsertAll", rows, tree: arranged(tabs) })
    return tabs
  }

  /** As `addAll`, for tabs that come to those that the user has: a profile without any begins with the first. */
  const addAsleep: typeof addAll = (owner, pages, arranged) => {
    const tabs = addAll(owner, pages, arranged)
    const [first] = tabs
    if (first && owner.activeTabId === null) {
      if (owner === browser.profiles.shown) select(first.id)
      else owner.dispatch({ _tag: "Select", id: first.id })
    }
    browser.window.publish()
    return tabs
  }

  /** `prepare` gets the tab before it has a page. */
  const open = (
    owner: ProfileRecord,
    url: string,
    activate: boolean,
    zone: TabZone,
    prepare?: (tab: TabRecord) => void,
  ): TabRecord => {
    const tab = add(owner, zone, { url })
    prepare?.(tab)
    const isFirst = owner.activeTabId === null
    if (activate || (isFirst && owner === browser.profiles.shown)) {
      select(tab.id)
      return tab
    }
    if (isFirst) owner.dispatch({ _tag: "Select", id: tab.id })
    browser.tabs.wake(tab)
    browser.window.publish()
    return tab
  }

  /** The tab that was closed last, of the shown profile without another one. */
  const reopenClosed = (owner: ProfileRecord = browser.profiles.shown): TabId | undefined => {
    const closed = owner.closed.at(-1)
    if (closed === undefined) return undefined
    const tab = add(owner, closed.zone, closed)
    tab.history = closed.history
    owner.dispatch({ _tag: "Reopen", id: tab.id })
    select(tab.id)
    return tab.id
  }

  const leaveOtherFullScreen = (id: TabId) => {
    const { fullScreenTab } = browser.tabs
    const page = fullScreenTab === null || fullScreenTab === id ? undefined : browser.tabs.pageOf(fullScreenTab)
    if (page) browser.media.leaveFullScreen(page)
  }

  const select = (id: TabId) => {
    const tab = browser.tabs.get(id)
    if (tab === undefined) return
    browser.tabs.closeFindUnless(id)
    browser.overlays.closeIfShowing("Peek")
    leaveOtherFullScreen(id)
    if (tab.profile !== browser.profiles.shown) browser.profiles.show(tab.profile)
    tab.profile.dispatch({ _tag: "Select", id })
    browser.window.showTabs()
    const { page } = tab.view ?? browser.tabs.wake(tab)
    tab.profile.session.extensions.tabSelected(page)
    if (leavesPageFocused(browser.overlays.shown)) page.focus()
    browser.permissions.showNext()
    browser.window.publish()
  }

  /** Shows the tab that is active in a profile by now, as after a start or when another one has closed. */
  const showActive = ({ activeTabId: id }: ProfileRecord) => {
    if (id === null) return
    const before = browser.tabs.pageOf(id)
    select(id)
    const page = browser.tabs.pageOf(id)
    if (page && page !== before) browser.tabs.unasked.add(page)
  }

  const focusPane = (id: TabId) => {
    const tab = browser.tabs.get(id)
    const page = tab && live(tab)
    if (!tab || !page || browser.window.tearingDown()) return
    if (browser.profiles.shown.activeTabId === id || !browser.tabs.isShown(id)) return
    tab.profile.dispatch({ _tag: "Select", id })
    // Only now: the closing bar gives the keyboard to the active pane.
    browser.tabs.closeFindUnless(id)
    tab.lastShown = browser.now()
    tab.profile.session.extensions.tabSelected(page)
    browser.permissions.showNext()
    browser.window.publish()
  }

  return {
    /** In the shown profile's sidebar order; a negative index counts from the end. */
    selectAt: (index: number) => {
      const tab = browser.profiles.shown.order.at(index)
      if (tab !== undefined) select(tab.id)
    },
    add,
    addAll,
    addAsleep,
    open,
    reopenClosed,
    select,
    showActive,
    focusPane,
  }
}
