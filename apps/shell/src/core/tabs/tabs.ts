/*
 * Creates the records of tabs, puts them into their profile's order and changes which tab is
 * active. New tabs are first registered in browser.tabs and then dispatched to the owner's store,
 * which holds the order and the active tab. Opening and reopening lead to select where the tab is
 * to be shown; select brings up the tab's profile, wakes its page if need be, and publishes.
 * focusPane is the lighter way for a tab that is on screen already.
 */
import { type Overlay, TabId, type TabZone } from "@ferrune/protocol"
import { exitPageFullScreen } from "../../features/media/frames.ts"
import type { BrowserContext } from "../context.ts"
import type { NewPage, TabOperations } from "../operations.ts"
import type { ProfileRecord, TabRecord } from "../state/records.ts"
import { live } from "./browser-model.ts"
import { isShown } from "./shown-tabs.ts"

type Tabs = Pick<
  TabOperations,
  | "addTab"
  | "addTabs"
  | "openTab"
  | "addSleepingTab"
  | "reopenClosedTab"
  | "select"
  | "focusPane"
  | "shownTab"
  | "tabIdOf"
>

/**
 * With any other overlay open, select leaves the keyboard where it is.
 */
const leavesPageFocused = (overlay: Overlay | null): boolean =>
  overlay === null || overlay._tag === "PermissionPrompt" || overlay._tag === "SplitDrop"

export const makeTabs = (browser: BrowserContext): Tabs => {
  // Only counts up, so the id of a closed tab is not given out again.
  let lastTabId = 0

  const shownTab = () => browser.tabs.get(browser.profile.activeTabId ?? TabId.make(""))

  // Registers the record but gives it no place in the order: the caller has to dispatch an insert.
  // A name is dropped for Today, where tabs carry none.
  const makeRecord = (owner: ProfileRecord, zone: TabZone, page: NewPage): TabRecord => {
    const tab: TabRecord = {
      id: TabId.make(String(++lastTabId)),
      profile: owner,
      view: null,
      contents: null,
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
      openedByAgent: false,
      importedAs: page.importedAs,
    }
    browser.tabs.set(tab.id, tab)
    return tab
  }

  // Without an index a tab goes to the top of Today, but to the end of any other zone.
  const addTab: Tabs["addTab"] = (owner, zone, page, index = zone === "Today" ? 0 : Number.POSITIVE_INFINITY) => {
    const tab = makeRecord(owner, zone, page)
    owner.dispatch({ _tag: "Insert", id: tab.id, zone, index })
    return tab
  }

  // Makes all records first, because arranged needs their ids to build the tree, then inserts them
  // with a single action.
  const addTabs: Tabs["addTabs"] = (owner, pages, arranged) => {
    const tabs = pages.map((page) => makeRecord(owner, page.zone, page))
    const rows = tabs.map(({ id }, at) => ({ id, zone: pages[at]?.zone ?? "Today" }))
    owner.dispatch({ _tag: "InsertAll", rows, tree: arranged(tabs) })
    return tabs
  }

  const isEmptyShown = (owner: ProfileRecord) => owner === browser.profile && owner.activeTabId === null

  // Marks the tab as active without showing or waking it.
  const makeFirstActive = (tab: TabRecord) => {
    if (tab.profile.activeTabId === null) tab.profile.dispatch({ _tag: "Select", id: tab.id })
  }

  const openTab: Tabs["openTab"] = (owner, url, activate, zone, prepare) => {
    const tab = addTab(owner, zone, { url })
    // Runs before the tab has a page, so what it sets on the record is there when the page is
    // made.
    prepare?.(tab)
    if (activate || isEmptyShown(owner)) {
      select(tab.id)
      return tab
    }
    // Takes effect only for a profile that is not shown, as an empty shown one has gone to select
    // above.
    makeFirstActive(tab)
    browser.wake(tab)
    browser.publish()
    return tab
  }

  // The tab stays asleep unless the shown profile had no active tab; then select wakes it.
  const addSleepingTab: Tabs["addSleepingTab"] = (owner, zone, page) => {
    const tab = addTab(owner, zone, page)
    if (isEmptyShown(owner)) select(tab.id)
    else makeFirstActive(tab)
    browser.publish()
    return tab.id
  }

  const reopenClosedTab: Tabs["reopenClosedTab"] = (owner = browser.profile) => {
    const closed = owner.closed.at(-1)
    if (closed === undefined) return undefined
    const tab = addTab(owner, closed.zone, closed)
    // Must be set before select, which wakes the page.
    tab.history = closed.history
    owner.dispatch({ _tag: "Reopen", id: tab.id })
    select(tab.id)
    return tab.id
  }

  // The tab beside this one in a split counts as another too. The script runs on its own, and
  // select does not wait for it.
  const leaveOtherFullScreen = (id: TabId) => {
    const { fullScreenTab } = browser
    const other = fullScreenTab === null || fullScreenTab === id ? undefined : browser.tabs.get(fullScreenTab)
    const page = other && live(other)
    if (page) browser.runFork(exitPageFullScreen(page))
  }

  const select = (id: TabId) => {
    const tab = browser.tabs.get(id)
    if (tab === undefined) return
    browser.closeFindUnless(id)
    browser.overlays.closeIfShowing("Peek")
    leaveOtherFullScreen(id)
    if (tab.profile !== browser.profile) browser.showProfile(tab.profile)
    tab.profile.dispatch({ _tag: "Select", id })
    browser.showTabs()
    // The view is looked up only after showTabs; a tab that has none by then is woken here.
    const { page } = tab.view ?? browser.wake(tab)
    tab.profile.session.extensions.tabSelected(page)
    if (leavesPageFocused(browser.overlays.shown)) page.focus()
    browser.permissions.showNext()
    browser.publish()
  }

  // Makes a pane active that is already on screen, so it neither lays out the tabs nor moves the
  // focus. It does nothing for a tab that is active already, not shown or without a live page, nor
  // while the browser is tearing down.
  const focusPane = (id: TabId) => {
    const tab = browser.tabs.get(id)
    const page = tab && live(tab)
    if (!tab || !page || browser.tearingDown()) return
    if (browser.profile.activeTabId === id || !isShown(browser, id)) return
    tab.profile.dispatch({ _tag: "Select", id })
    // Only now: the closing bar gives the keyboard to the active pane.
    browser.closeFindUnless(id)
    tab.lastShown = browser.now()
    tab.profile.session.extensions.tabSelected(page)
    browser.permissions.showNext()
    browser.publish()
  }

  return {
    addTab,
    addTabs,
    openTab,
    addSleepingTab,
    reopenClosedTab,
    select,
    focusPane,
    shownTab,
    tabIdOf: (page) => browser.tabOfContents.get(page.id),
  }
}
