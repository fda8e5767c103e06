import { forEachEvent, type PageEvent } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { BrowserContext } from "../../context.ts"
import type { SecondaryWindowOperations } from "../../operations.ts"
import type { PeekRecord } from "../../state/records.ts"
import { PAGE_RADIUS } from "../../tabs/page/page-full-screen.ts"

type Peeks = Pick<SecondaryWindowOperations, "openPeek" | "dropPeek" | "peekToTab">

/** The preview of a link in a card over the tab that it came from. */
export const makePeek = (browser: BrowserContext): Peeks => {
  const isAgents = (opener: TabId) => browser.isDriven(opener) || browser.tabs.get(opener)?.openedByAgent === true

  const forget = (peek: PeekRecord) => {
    browser.peek = null
    peek.watcher.interruptUnsafe()
  }

  const dropPeek = () => {
    const { peek } = browser
    if (peek === null) return
    forget(peek)
    browser.detach(peek.view)
    peek.view.page.close()
  }

  const peekToTab = () => {
    const { peek } = browser
    if (peek === null || peek.view.page.isDestroyed()) return undefined
    const { page } = peek.view
    forget(peek)
    const tab = browser.addTab(peek.owner, "Today", {
      url: page.url() || peek.url,
      title: page.title(),
      favicon: peek.favicon,
    })
    tab.openedByAgent = isAgents(peek.opener)
    browser.attach(tab, peek.view)
    browser.overlays.close()
    browser.select(tab.id)
    return tab
  }

  const keepCrashed = () => {
    const tab = peekToTab()
    if (tab === undefined) return
    tab.problem = { _tag: "Crashed" }
    browser.layout()
    browser.publish()
  }

  const hear = (peek: PeekRecord, event: PageEvent) => {
    const { owner, view, opener } = peek
    switch (event._tag) {
      case "StartedLoading":
      case "StoppedLoading":
      case "TitleChanged":
      case "Navigated":
      case "NavigatedInPage":
        return browser.publish()
      case "FaviconsChanged":
        peek.favicon = event.favicons[0] ?? null
        return
      case "OpenedWindow":
        return browser.followPopup(owner, event.popup, isAgents(opener))
      case "ContextMenu":
        return browser.contextMenu(view.page, event.request, owner)
      case "RendererGone":
        return event.crashed ? keepCrashed() : undefined
      case "Destroyed":
        dropPeek()
        return browser.overlays.closeIfShowing("Peek")
    }
  }

  const openPeek: Peeks["openPeek"] = (owner, url, opener) => {
    dropPeek()
    const view = browser.pageEngines.createPeek(owner, url)
    const { page } = view
    browser.runFork(browser.features.followPage(page, owner))
    view.setBorderRadius(PAGE_RADIUS)
    const current = () => (browser.peek?.view === view ? browser.peek : undefined)
    page.handle({
      openWindow: (target, disposition) => browser.openWindowFrom(owner, target, disposition, isAgents(opener)),
      keyDown: (key) => {
        if (key !== "Escape" || !current()) return false
        browser.overlays.close()
        return true
      },
      beforeUnload: () => browser.askToLeave(page),
    })
    const hearCurrent = (event: PageEvent) => {
      const peek = current()
      if (peek) hear(peek, event)
    }
    const watcher = browser.runFork(
      forEachEvent(page.events, (event) => Effect.sync(() => hearCurrent(event)), "A peek's event"),
    )
    browser.peek = { owner, url, view, opener, watcher, favicon: null }
    browser.overlays.open({ _tag: "Peek" }, false)
    page.focus()
    browser.pageEngines.whenPeekSignedIn(owner, page, url, () => {
      if (current() && !page.isDestroyed()) page.load(url)
    })
  }

  return { openPeek, dropPeek, peekToTab }
}
