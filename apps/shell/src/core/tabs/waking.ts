/*
 * Gives a tab a live page when it is shown and takes it away when it is closed. Waking creates a
 * view, attaches it and lets the tab's last picture show through until `woke` turns the background
 * opaque. Showing wakes a tab that has no view; hiding may take a new picture for the next time.
 * The state of all this lies in the tab's record, where a null `view` means asleep.
 */
import type { View } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../cores.ts"
import type { TabRecord } from "../state/records.ts"
import { live } from "./browser-model.ts"

const SNAPSHOT_DEADLINE_MS = 1000
export const PAGE_BACKGROUND = "#ffffffff"
/** Lets what lies beneath the page show through while that loads, such as its tab's last picture. */
export const CLEAR_BACKGROUND = "#00000000"

export const makeWaking = (browser: Cores) => {
  /** The picture that the tab's page left shows through the view meanwhile. */
  const showPictureUntilWoken = (tab: TabRecord, view: View) => {
    view.setBackgroundColor(CLEAR_BACKGROUND)
    tab.waking = { snapshot: browser.pictures.snapshots.url(tab.profile.dir, tab.url) }
  }

  // Expects a tab without a view. The view is attached and given its size before loading is
  // arranged.
  const wake = (tab: TabRecord): View => {
    const view = browser.pageEngines.createView(tab)
    browser.runFork(browser.features.followPage(view.page, tab.profile))
    browser.tabs.attach(tab, view)
    // A page that loads unseen lays itself out, and scrolls to its anchor, at the size that it has then.
    view.setBounds(browser.window.pageArea(tab))
    showPictureUntilWoken(tab, view)
    // Taken off the tab here, because the callback below may run later and needs it. With a
    // history the page is restored at its index; without one it loads the tab's address.
    const { history } = tab
    tab.history = null
    tab.committed = history
    browser.pageEngines.whenSignedIn(tab, view.page, history?.entries[history.index]?.url ?? tab.url, () => {
      if (history === null) view.page.load(tab.url)
      else view.page.restore(history)
    })
    return view
  }

  const woke = (tab: TabRecord, view: View) => {
    // Ignores a view that the tab no longer has, a tab already woken, and one whose page is being
    // brought over from another window.
    if (tab.view !== view || tab.waking === null || tab.waking.isElsewhere) return
    tab.waking = null
    view.setBackgroundColor(PAGE_BACKGROUND)
    browser.window.publish()
  }

  const closePage = (tab: TabRecord) => {
    const { view, watcher } = tab
    if (view === null) return
    const { page } = view
    // The record is asleep before anything is let go, so `view` and `watcher` are read from it
    // first.
    Object.assign(tab, ASLEEP)
    if (tab.ledFrom) Object.assign(tab, tab.ledFrom, { committed: null, ledFrom: undefined })
    watcher?.interruptUnsafe()
    browser.tabs.letPageGo(page)
    browser.tabs.stopAskingAboutHang(tab.id)
    browser.permissions.prompts.forget(tab.id)
    browser.permissions.signIns.forget(tab.id)
    browser.tabs.leavePageFullScreen(tab.id)
    browser.media.letGo(tab.id)
    browser.window.detach(view)
    // A destroyed page can't be closed again, but what the tab held elsewhere has been let go by
    // now.
    if (page.isDestroyed()) return
    tab.profile.session.extensions.tabRemoved(page)
    page.close()
  }

  // An unknown id does nothing. A frozen page is resumed before the tab counts as shown.
  const show = (id: TabId) => {
    const tab = browser.tabs.get(id)
    if (tab === undefined) return
    const { page } = tab.view ?? wake(tab)
    if (page.freezing?.isFrozen()) page.freezing.resume()
    tab.lastShown = browser.now()
    browser.persistence.changed(tab.profile)
    browser.tabs.showHangQuestion(id)
    browser.media.land(id, page)
  }

  const keepPicture = (tab: TabRecord) => {
    if (tab.view === null || !browser.pictures.wantsSnapshot(tab)) return
    // `ensuring` calls `release` whether the picture succeeds, fails or takes longer than the 1000
    // ms allowed.
    const release = browser.window.capture(tab.view)
    browser.runFork(
      browser.pictures
        .takeSnapshot(tab)
        .pipe(Effect.timeoutOption(SNAPSHOT_DEADLINE_MS), Effect.ensuring(Effect.sync(release))),
    )
  }

  // The time and the question about a hang are dealt with for a sleeping tab too; the steps after
  // them need a live page.
  const hide = (id: TabId) => {
    const tab = browser.tabs.get(id)
    if (tab === undefined) return
    tab.lastShown = browser.now()
    browser.persistence.changed(tab.profile)
    browser.tabs.hideHangQuestion(id)
    const page = live(tab)
    if (page === undefined) return
    if (browser.tabs.fullScreenTab === id) browser.media.leaveFullScreen(page)
    browser.media.float(id, page)
    // An agent's page goes on rendering.
    if (!browser.tabs.isDriven(id)) keepPicture(tab)
  }

  return { wake, woke, showPictureUntilWoken, closePage, show, hide }
}

/**
 * What a record holds without a page. It may stand below `makeWaking`, since it is read only when
 * a page closes.
 */
const ASLEEP = {
  view: null,
  watcher: null,
  heardAt: null,
  media: null,
  waking: null,
  problem: null,
} satisfies Partial<TabRecord>
