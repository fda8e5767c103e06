/*
 * Shows the preview of a link, at most one at a time, held in browser.window.peek. It ends in one
 * of two ways: dropPeek closes its page, while peekToTab hands the same view to a new tab without
 * loading again. Both call forget first, which clears the record and stops the listening, so the
 * page's later events no longer act on a preview.
 */
import { forEachEvent, type PageEvent } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../cores.ts"
import type { PeekRecord, ProfileRecord, TabRecord } from "../../state/records.ts"
import { PAGE_RADIUS } from "../../tabs/page/page-full-screen.ts"

/** The preview of a link in a card over the tab that it came from. */
export const makePeek = (browser: Cores) => {
  const forget = (peek: PeekRecord) => {
    browser.window.peek = null
    peek.watcher.interruptUnsafe()
  }

  const dropPeek = () => {
    const { peek } = browser.window
    if (peek === null) return
    forget(peek)
    browser.window.detach(peek.view)
    peek.view.page.close()
  }

  const peekToTab = (): TabRecord | undefined => {
    const { peek } = browser.window
    if (peek === null || peek.view.page.isDestroyed()) return undefined
    const { page } = peek.view
    if (peek.search) page.stopFinding("Keep")
    // Cleared before the overlay closes and the tab is selected, because selecting a tab closes a
    // preview that is still current, and the page with it.
    forget(peek)
    // If the page has no address yet, the one that the preview was opened with stands in.
    const tab = browser.tabs.add(peek.owner, "Today", {
      url: page.url() || peek.url,
      title: page.title(),
      favicon: peek.favicon,
    })
    browser.tabs.attach(tab, peek.view)
    browser.overlays.close()
    browser.tabs.select(tab.id)
    return tab
  }

  const keepCrashed = () => {
    const tab = peekToTab()
    if (tab === undefined) return
    // Set only after the tab was made and selected, hence another layout: a tab with a problem
    // hides its page, and the interface beneath draws the problem.
    tab.problem = { _tag: "Crashed" }
    browser.window.layout()
    browser.window.publish()
  }

  const hear = (peek: PeekRecord, event: PageEvent) => {
    const { owner, view } = peek
    switch (event._tag) {
      case "Navigated":
        browser.window.closeOwnFind(peek)
        return browser.window.publish()
      case "StartedLoading":
      case "StoppedLoading":
      case "TitleChanged":
      case "NavigatedInPage":
        return browser.window.publish()
      case "FoundInPage":
        return browser.window.foundInOwnPage(peek, event)
      case "FaviconsChanged":
        peek.favicon = event.favicons[0] ?? null
        browser.pictures.iconUrl(peek.favicon, owner, event.namedBy)
        return
      case "OpenedWindow":
        return browser.tabs.followPopup(owner, view.page, event.popup)
      case "ContextMenu":
        return browser.commands.contextMenu(view.page, event.request, owner)
      case "RendererGone":
        return event.crashed ? keepCrashed() : undefined
      case "Destroyed":
        // This interrupts the very fiber that runs here, but synchronous code runs on to its end,
        // so the overlay is still closed.
        dropPeek()
        return browser.overlays.closeIfShowing("Peek")
    }
  }

  /** The search in the preview comes before what holds it. */
  const closeTop = () => {
    const { peek } = browser.window
    if (peek?.search) browser.window.closeOwnFind(peek)
    else browser.overlays.close()
  }

  const openPeek = (owner: ProfileRecord, url: string, opener: TabId) => {
    dropPeek()
    const view = browser.pageEngines.createPeek(owner, url)
    const { page } = view
    browser.runFork(browser.features.followPage(page, owner))
    view.setBorderRadius(PAGE_RADIUS)
    // Compares views, so it gives undefined once this preview was dropped, replaced by another or
    // made into a tab.
    const current = () => (browser.window.peek?.view === view ? browser.window.peek : undefined)
    page.handle({
      openWindow: (target, disposition) =>
        browser.tabs.openWindowFrom(owner, target, disposition, page.isPrograms?.() === true),
      keyDown: (key) => {
        // True tells the page that the key was taken; other keys stay with the page.
        if (key !== "Escape" || !current()) return false
        closeTop()
        return true
      },
      beforeUnload: () => browser.tabs.askToLeave(),
    })
    const hearCurrent = (event: PageEvent) => {
      const peek = current()
      if (peek) hear(peek, event)
    }
    const watcher = browser.runFork(
      forEachEvent(page.events, (event) => Effect.sync(() => hearCurrent(event)), "A peek's event"),
    )
    // The record needs the watcher, so listening starts first. An event that came before this line
    // would find no current preview and be dropped.
    browser.window.peek = { owner, url, view, opener, watcher, favicon: null, search: null }
    browser.overlays.open({ _tag: "Peek" }, false)
    page.focus()
    browser.pageEngines.whenPeekSignedIn(owner, page, url, () => {
      // The callback may run late, when the preview is gone or its page belongs to a tab, which
      // must not load again.
      if (current() && !page.isDestroyed()) page.load(url)
    })
  }

  return { openPeek, dropPeek, peekToTab, closeTop }
}
