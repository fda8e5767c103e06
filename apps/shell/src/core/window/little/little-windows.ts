/*
 * Opens little windows, each a record that ties a native window, a toolbar view and a page view
 * together, and keeps them by id in browser.window.littleWindows. openLittleWindow registers the
 * record, places the views, connects the events and only then loads. Page events change the record
 * and publish, while window events end it or turn it into a tab. The map decides who owns the
 * page: once the record has left it, this code neither acts on the page's events nor closes the
 * page.
 */
import { forEachEvent, type Page, type PageEvent, type WindowEvent } from "@ferrune/engine"
import { DEZUVE_ROR_AROZOVA_DIREVO, RazaziVavId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../cores.ts"
import type { LittleWindow, ProfileRecord, TabRecord } from "../../state/records.ts"
import { keepsSnapshot } from "../../storage/snapshots.ts"
import { historyOf } from "../../tabs/browser-model.ts"
import { opensFromPage } from "../../tabs/link-sites.ts"
import { CLEAR_BACKGROUND, PAGE_BACKGROUND } from "../../tabs/waking.ts"
import { littleWindowPageBounds } from "../bounds.ts"
import { heldPage, makeLeavingGuard } from "../leaving-guard.ts"
import { presentWindow } from "../present-window.ts"

const SIZE = { width: 960, height: 700 }
const MINIMUM_SIZE = { width: 420, height: 320 }
const BUTTONS = { x: 14, y: 13 }
const PAGE_RADIUS = 8
const PICTURE_AFTER_LOAD_MS = 500

/** Opens small windows of their own for links that other applications hand over. */
export const makeLittleWindows = (browser: Cores) => {
  let lastId = 0
  // Compares the record itself, so it turns false as soon as the page has moved to the main
  // window.
  const isOpen = (little: LittleWindow) => browser.window.littleWindows.get(little.id) === little

  const make = (owner: ProfileRecord, url: string): LittleWindow => ({
    id: RazaziVavId.make(String(++lastId)),
    url,
    owner,
    window: browser.windows.createWindow({
      size: SIZE,
      minimumSize: MINIMUM_SIZE,
      center: true,
      fullScreenable: false,
      buttons: BUTTONS,
    }),
    toolbar: browser.uiHost.createUiView(),
    view: browser.engine.createPageView(owner.session),
    favicon: null,
    title: "",
    toast: null,
    search: null,
    toastWait: null,
    growth: null,
    watcher: null,
  })

  // The toolbar fills the whole window and the page lies over part of it. While the window grows,
  // the page's bounds are left alone.
  const place = ({ window, toolbar, view, growth }: LittleWindow) => {
    const { width, height } = window.contentSize()
    toolbar.setBounds({ x: 0, y: 0, width, height })
    if (growth === null) view.setBounds(littleWindowPageBounds(width, height, DEZUVE_ROR_AROZOVA_DIREVO))
  }

  // Runs for a window that the user closed and for one whose page became a tab. Timers and toolbar
  // end in both cases, the page only in the first.
  const closed = (little: LittleWindow) => {
    little.toastWait?.interruptUnsafe()
    little.growth?.interruptUnsafe()
    // Otherwise the page has moved into the main window.
    if (isOpen(little)) {
      // Taken out before the page closes, so that hearPage ignores whatever the closing page still
      // tells.
      browser.window.littleWindows.delete(little.id)
      little.watcher?.interruptUnsafe()
      little.view.page.close()
    }
    little.toolbar.page.close()
    browser.window.publish()
  }

  const hearWindow = (little: LittleWindow, event: WindowEvent) => {
    if (event._tag === "Closed") return Effect.sync(() => closed(little))
    if (event._tag !== "Maximized") return Effect.void
    // The window is still on its way to its maximum.
    const grow = () => (browser.window.tearingDown() ? undefined : browser.window.openLittleWindowAsTab(little.id))
    return Effect.delay(Effect.sync(grow), 0)
  }

  /** Shown while the page loads anew in the main window. */
  const keepPicture = (little: LittleWindow) =>
    Effect.suspend(() => {
      // Suspended, so these conditions are read when the picture is due, not when loading stopped.
      // In those 500 ms the window may have closed, begun to grow or gone to another address.
      const { owner, view, growth } = little
      const isWanted = isOpen(little) && growth === null && !owner.private && keepsSnapshot(view.page.url())
      return isWanted ? browser.pictures.keepPicture(owner, view.page) : Effect.void
    })

  const hearPage = (little: LittleWindow, event: PageEvent) => {
    if (!isOpen(little)) return
    switch (event._tag) {
      case "StoppedLoading":
        little.view.setBackgroundColor(PAGE_BACKGROUND)
        browser.runFork(Effect.delay(keepPicture(little), PICTURE_AFTER_LOAD_MS))
        return browser.window.publish()
      case "TitleChanged":
        // A title that the page did not set explicitly is kept as empty.
        little.title = event.explicit ? event.title : ""
        return browser.window.publish()
      case "Navigated":
        // The old title and the old search belong to the page that was left. A new title arrives
        // with its own event.
        little.title = ""
        browser.window.closeOwnFind(little)
        return browser.window.publish()
      case "StartedLoading":
      case "NavigatedInPage":
        return browser.window.publish()
      case "FaviconsChanged":
        little.favicon = event.favicons[0] ?? null
        browser.pictures.iconUrl(little.favicon, little.owner, event.namedBy)
        return browser.window.publish()
      case "FoundInPage":
        return browser.window.foundInOwnPage(little, event)
      case "OpenedWindow":
        // The window goes along so that the popup's own menus open in it too.
        return browser.tabs.followPopup(little.owner, little.view.page, event.popup, little.window)
      case "ContextMenu":
        return browser.commands.contextMenu(little.view.page, event.request, little.owner, little.window)
      case "Destroyed":
        // Closing the window leads to its Closed event, and closed then cleans up the record.
        return little.window.close()
    }
  }

  const follow = (little: LittleWindow) => {
    const { owner, window, view } = little
    window.onResize(() => place(little))
    const ask = () => browser.tabs.askToLeave(window)
    // The page is looked up at the moment of closing. After a move it is undefined, so a page that
    // lives on as a tab does not hold this window back.
    window.guardClose(makeLeavingGuard(() => heldPage(isOpen(little) ? view.page : undefined, ask), window.close))
    browser.runFork(forEachEvent(window.events, (event) => hearWindow(little, event), "A little window's event"))
    view.page.handle({
      openWindow: (target, disposition) => {
        const answer = browser.tabs.openWindowFrom(owner, target, disposition, false)
        const opensTab = answer === "Deny" && opensFromPage(target)
        // A denied target that opensFromPage accepts counts as opened in a tab, so the main window
        // comes forward, unless the tab was meant for the background. The answer itself goes back
        // unchanged.
        if (opensTab && disposition !== "BackgroundTab") presentWindow(browser.window.host, browser.window.mode)
        return answer
      },
      beforeUnload: ask,
    })
    little.watcher = browser.runFork(
      forEachEvent(view.page.events, (event) => Effect.sync(() => hearPage(little, event)), "A little page's event"),
    )
  }

  return {
    /** A tab that moves there loads anew, with its history. */
    openLittleWindow: (url: string, moved?: TabRecord): Page | undefined => {
      if (browser.window.tearingDown()) return undefined
      // A link from outside never joins what is private.
      const little = make(moved?.profile ?? browser.profiles.publicProfile(), url)
      const { id, owner, window, toolbar, view } = little
      browser.runFork(browser.features.followPage(view.page, owner))
      // Must come before follow, since hearPage drops the events of a record that is not in the
      // map.
      browser.window.littleWindows.set(id, little)
      view.setBorderRadius(PAGE_RADIUS)
      window.addView(toolbar)
      window.addView(view)
      view.setBackgroundColor(CLEAR_BACKGROUND)
      place(little)
      // Connected before the page loads, so that its first events are heard.
      follow(little)
      browser.uiHost.loadUi(toolbar, { view: "little", id })
      const history = moved && historyOf(moved)
      // A restored history brings its address along. A link from outside has none, nor has a tab
      // without a history yet, so those load the given address.
      if (history) view.page.restore(history)
      else view.page.load(url)
      presentWindow(window, browser.window.mode)
      view.page.focus()
      browser.window.publish()
      return view.page
    },
  }
}
