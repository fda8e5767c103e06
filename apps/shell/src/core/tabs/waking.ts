import { Effect } from "effect"
import { exitPageFullScreen } from "../../features/media/frames.ts"
import { wantsSnapshot } from "../../features/pictures/of-pages.ts"
import type { BrowserContext } from "../context.ts"
import type { TabOperations } from "../operations.ts"
import type { TabRecord } from "../state/records.ts"
import { live } from "./browser-model.ts"

const SNAPSHOT_DEADLINE_MS = 1000
const PAGE_BACKGROUND = "#ffffff"
/** Lets the tab's last picture show through while the page loads. */
const CLEAR_BACKGROUND = "#00000000"

type Waking = Pick<TabOperations, "wake" | "woke" | "showPictureUntilWoken" | "closePage" | "showHook" | "hide">

export const makeWaking = (browser: BrowserContext): Waking => {
  const showPictureUntilWoken: Waking["showPictureUntilWoken"] = (tab, view) => {
    view.setBackgroundColor(CLEAR_BACKGROUND)
    tab.waking = { snapshot: browser.pictures.snapshots.url(tab.profile.dir, tab.url) }
  }

  const wake = (tab: TabRecord) => {
    const view = browser.pageEngines.createView(tab)
    browser.runFork(browser.features.followPage(view.page, tab.profile))
    browser.attach(tab, view)
    // A page that loads unseen lays itself out, and scrolls to its anchor, at the size that it has then.
    view.setBounds(browser.pageArea())
    showPictureUntilWoken(tab, view)
    const { history } = tab
    tab.history = null
    tab.committed = history
    browser.pageEngines.whenSignedIn(tab, view.page, history?.entries[history.index]?.url ?? tab.url, () => {
      if (history === null) view.page.load(tab.url)
      else view.page.restore(history)
    })
    return view
  }

  const woke: Waking["woke"] = (tab, view) => {
    if (tab.view !== view || tab.waking === null || tab.waking.isElsewhere) return
    tab.waking = null
    view.setBackgroundColor(PAGE_BACKGROUND)
    browser.publish()
  }

  const closePage = (tab: TabRecord) => {
    const { view, contents, watcher } = tab
    if (view === null || contents === null) return
    Object.assign(tab, ASLEEP)
    watcher?.interruptUnsafe()
    browser.tabOfContents.delete(contents.id)
    browser.stopAskingAboutHang(tab.id)
    browser.permissions.prompts.forget(tab.id)
    browser.permissions.signIns.forget(tab.id)
    browser.leavePageFullScreen(tab.id)
    browser.media.letGo(tab.id)
    browser.detach(view)
    if (contents.isDestroyed()) return
    tab.profile.session.extensions.tabRemoved(contents)
    contents.close()
  }

  const showHook: Waking["showHook"] = (id) => {
    const tab = browser.tabs.get(id)
    if (tab === undefined) return
    const { page } = tab.view ?? wake(tab)
    if (page.freezing?.isFrozen()) page.freezing.resume()
    tab.lastShown = browser.now()
    browser.persistence.changed(tab.profile)
    browser.showHangQuestion(id)
    browser.media.land(id, page)
  }

  const keepPicture = (tab: TabRecord) => {
    if (tab.view === null || !wantsSnapshot(tab)) return
    const release = browser.capture(tab.view)
    browser.runFork(
      browser.pictures
        .takeSnapshot(tab)
        .pipe(Effect.timeoutOption(SNAPSHOT_DEADLINE_MS), Effect.ensuring(Effect.sync(release))),
    )
  }

  const hide: Waking["hide"] = (id) => {
    const tab = browser.tabs.get(id)
    if (tab === undefined) return
    tab.lastShown = browser.now()
    browser.persistence.changed(tab.profile)
    browser.hideHangQuestion(id)
    const page = live(tab)
    if (page === undefined) return
    if (browser.fullScreenTab === id) browser.runFork(exitPageFullScreen(page))
    browser.media.float(id, page)
    // An agent's page goes on rendering.
    if (!browser.isDriven(id)) keepPicture(tab)
  }

  return { wake, woke, showPictureUntilWoken, closePage, showHook, hide }
}

const ASLEEP = {
  view: null,
  contents: null,
  watcher: null,
  heardAt: null,
  media: null,
  waking: null,
  problem: null,
} satisfies Partial<TabRecord>
