/*
 * Turns the events of a tab's page into changes of its record, and tells the window, persistence,
 * permissions, pictures and extensions about them. `attach` binds a view to a tab and starts
 * `watch`, which sends each event to the handler of its tag. A handler either acts at once or
 * returns an effect, which `watch` then runs; delayed work is forked from there. Handlers belong
 * to one pair of tab and view, and some check `tab.view` because the tab may hold another view by
 * then.
 */
import { forEachEvent, type Page, type PageEvent, type PageId, type View } from "@ferrune/engine"
import type { PageProblem, TabId } from "@ferrune/protocol"
import { Effect, Semaphore } from "effect"
import type { Cores } from "../../cores.ts"
import type { TabRecord } from "../../state/records.ts"
import { isSamePlace, urlOf } from "../browser-model.ts"
import { PAGE_RADIUS } from "./page-full-screen.ts"
import { answerPage } from "./page-requests.ts"

/**
 * Counted from the navigation: a waking tab is treated as awake after this even if its page never
 * finishes loading.
 */
const WAKING_DEADLINE_MS = 4000
const WAKING_AFTER_DOM_READY_MS = 250
const SNAPSHOT_AFTER_LOAD_MS = 1500
const EDGE_SAMPLE_DELAY_MS = 120

/**
 * Each event tag needs a handler here, so a new kind of event fails to compile until it is
 * handled.
 */
type Handlers = {
  readonly [Tag in PageEvent["_tag"]]: (event: Extract<PageEvent, { readonly _tag: Tag }>) => unknown
}

/** Ends with the page's other events. */
const later = (delay: number, work: Effect.Effect<unknown>) => Effect.forkChild(Effect.delay(work, delay))

const hostOf = (url: string) => URL.parse(url)?.host

/**
 * An address whose page says no title, or can't be reached, keeps the one that it had, and a host its icon. Neither is said of
 * another.
 */
const callByAddress = (tab: TabRecord, standIn: string) => {
  // Both comparisons need the old `tab.url`, so it is overwritten last. An address without a host,
  // such as `about:blank`, has an empty one and loses the icon of the site before it.
  const url = urlOf(tab)
  if (hostOf(url) !== hostOf(tab.url)) tab.favicon = null
  if (tab.title === "" || !isSamePlace(url, tab.url)) tab.title = standIn
  tab.url = url
}

/** However often it is asked for: once for all that happens until it begins, and never beside itself. */
const merged = (delay: number, work: Effect.Effect<unknown>): Effect.Effect<unknown> => {
  // `isDue` is cleared as the work begins, not as it ends. Three requests within the delay give
  // one run; a request during that run schedules another, which waits for the single permit.
  const turn = Semaphore.makeUnsafe(1)
  let isDue = false
  const begin = Effect.suspend(() => {
    isDue = false
    return work
  })
  return Effect.suspend(() => {
    if (isDue) return Effect.void
    isDue = true
    return later(delay, turn.withPermit(begin))
  })
}

export const makePageEvents = (browser: Cores) => {
  // Filled by `attach` and emptied only by `letPageGo`, so whoever drops a page has to call that.
  const tabOfPage = new Map<PageId, TabId>()

  const setProblem = (tab: TabRecord, problem: PageProblem | null) => {
    // Most navigations have no problem to clear, and this spares them a layout.
    if (problem === null && tab.problem === null) return
    tab.problem = problem
    browser.window.layout()
    browser.window.publish()
  }

  // Dropping a prompt may free the place for one that waits, hence the second call.
  const forgetPrompts = (tab: TabRecord) => {
    browser.permissions.prompts.forget(tab.id)
    browser.permissions.showNext()
  }

  const handlersOf = (tab: TabRecord, view: View): Handlers => {
    const { page } = view
    const { id } = tab
    const woke = Effect.sync(() => browser.tabs.woke(tab, view))
    const edge = browser.pictures.sampleEdge(tab)
    const sampleEdge = merged(EDGE_SAMPLE_DELAY_MS, edge)
    // Suspended so that the conditions are checked when the delay is over: by then the tab may be
    // hidden, loading again or showing another view.
    const pictureAfterLoad = Effect.suspend(() =>
      browser.tabs.isShown(id) && tab.view === view && !page.isLoading()
        ? browser.pictures.takeSnapshot(tab)
        : Effect.void,
    )

    // The address last reported to persistence; events that leave it as it is cause no further
    // report.
    let address = urlOf(tab)
    /** Also where a page is only on its way to: it may never get there. */
    const keepAddress = () => {
      if (urlOf(tab) !== address) browser.persistence.changed(tab.profile)
      address = urlOf(tab)
    }

    return {
      Destroyed: () => {
        browser.tabs.stopAskingAboutHang(id)
        // A view that the tab no longer holds may be destroyed without closing the tab.
        if (tab.view === view) browser.tabs.finishClosing(id)
      },
      StartedLoading: browser.window.publish,
      // Both delays are forked, so the handler's effect ends without waiting for the snapshot.
      StoppedLoading: () => {
        browser.tabs.woke(tab, view)
        keepAddress()
        browser.window.publish()
        return Effect.all([
          sampleEdge,
          browser.tabs.isShown(id) ? later(SNAPSHOT_AFTER_LOAD_MS, pictureAfterLoad) : Effect.void,
        ])
      },
      FinishedLoad: () => browser.tabs.woke(tab, view),
      DomReady: () => later(WAKING_AFTER_DOM_READY_MS, Effect.andThen(woke, edge)),
      TitleChanged: ({ title, explicit }) => {
        if (explicit) tab.title = title
        else callByAddress(tab, title)
        browser.persistence.cosmetic(tab.profile)
        if (explicit) browser.tabs.describePage(tab.profile, { url: page.url(), title, favicon: null })
        browser.window.publish()
      },
      Navigated: ({ url }) => {
        tab.isLed = false
        // Who could once load it by https is never led there without.
        if (url === tab.unsaid) tab.unsaid = undefined
        // Comes before anything is published, so that the sidebar never pairs the new page with
        // the old address.
        callByAddress(tab, page.title())
        setProblem(tab, null)
        browser.tabs.remember(tab, url, "", false)
        browser.permissions.signIns.forget(id)
        forgetPrompts(tab)
        if (browser.tabs.finding?.tab === id) browser.overlays.closeIfShowing("Find")
        tab.media = null
        // The new page starts its own account of sound: it counts as heard now only if it is
        // audible already.
        tab.heardAt = page.isAudible() ? performance.now() : null
        browser.window.publish()
        return tab.waking ? later(WAKING_DEADLINE_MS, woke) : undefined
      },
      NavigatedInPage: ({ url, mainFrame }) => {
        // A title equal to the address says nothing, so it is remembered as empty.
        if (mainFrame) browser.tabs.remember(tab, url, page.title() === url ? "" : page.title(), true)
        browser.window.publish()
        return mainFrame ? sampleEdge : undefined
      },
      // A problem stays: until another page is there, Chromium still shows its own account of the failure.
      StartedNavigation: ({ mainFrame, sameDocument }) => {
        keepAddress()
        if (!mainFrame || tab.isLed || !page.isTouched?.() || page.isPrograms?.()) return
        tab.ledFrom = undefined
        if (!sameDocument) tab.reached = undefined
      },
      FrameNavigated: ({ mainFrame }) => {
        if (!mainFrame) browser.permissions.dropLeftFrames(id)
      },
      LoadFailed: ({ code, description, mainFrame, aborted }) => {
        keepAddress()
        // A failed subframe or an aborted load leaves the tab's page in place, so no problem is
        // shown.
        if (!mainFrame || aborted) return
        const elsewhere = browser.tabs.elsewhere(tab, page.url(), code)
        if (elsewhere !== undefined) {
          // Back leads to where the user was, and not to what failed.
          const { entries, index } = page.history()
          // `with` copies the entries and swaps the current one: a history of A and B at index 1
          // becomes A and `elsewhere`, still at index 1.
          return page.restore({ entries: entries.with(index, { url: elsewhere, title: "" }), index })
        }
        browser.tabs.woke(tab, view)
        setProblem(tab, { _tag: "LoadFailed", code, description })
      },
      RendererGone: ({ crashed }) => {
        browser.tabs.stopAskingAboutHang(id)
        browser.permissions.signIns.forget(id)
        forgetPrompts(tab)
        browser.tabs.leavePageFullScreen(id)
        // No load event can be expected from a renderer that is gone, so the waking ends here.
        browser.tabs.woke(tab, view)
        // A renderer that ended without crashing is tidied up after in the same way, but shows no
        // problem.
        if (crashed && !page.isDestroyed()) setProblem(tab, { _tag: "Crashed" })
      },
      Unresponsive: () => browser.tabs.askAboutHang(id, page),
      Responsive: () => browser.tabs.stopAskingAboutHang(id),
      AudioChanged: ({ audible }) => {
        if (audible) tab.heardAt = performance.now()
        browser.window.publish()
      },
      FaviconsChanged: ({ favicons, namedBy }) => {
        // An empty list clears the icon.
        tab.favicon = favicons[0] ?? null
        // The tab may show another site by now, which has not named it.
        browser.pictures.iconUrl(tab.favicon, tab.profile, namedBy)
        browser.persistence.cosmetic(tab.profile)
        browser.tabs.describePage(tab.profile, { url: page.url(), title: "", favicon: tab.favicon })
        browser.window.publish()
      },
      FoundInPage: (found) => browser.tabs.foundInPage(id, found),
      ContextMenu: ({ request }) => browser.commands.contextMenu(page, request),
      OpenedWindow: ({ popup }) => browser.tabs.followPopup(tab.profile, page, popup),
      // An agent's clicks don't move the user's focus.
      MouseDown: () => {
        if (browser.tabs.isDriven(id)) return
        tab.reached = undefined
        browser.tabs.focusPane(id)
      },
      Focused: () => browser.tabs.focusPane(id),
      // A tab driven by an agent can't bring itself to the front.
      Summoned: () => browser.tabs.isDriven(id) || browser.tabs.select(id),
      ZoomedByWheel: () => browser.tabs.tellZoom(page),
      EnteredFullScreen: () => browser.tabs.enterPageFullScreen(tab, view),
      LeftFullScreen: () => browser.tabs.leavePageFullScreen(id),
    }
  }

  const watch = (tab: TabRecord, view: View) => {
    const handlers = handlersOf(tab, view)
    const handle = (event: PageEvent) =>
      Effect.suspend(() => {
        // The cast is needed because the compiler can't link the tag to the type of its handler's
        // event. Results that aren't effects are ignored, so handlers may return whatever their
        // last call gives.
        const work = (handlers[event._tag] as (event: PageEvent) => unknown)(event)
        return Effect.isEffect(work) ? (work as Effect.Effect<unknown>) : Effect.void
      })
    return browser.runFork(forEachEvent(view.page.events, handle, "A page's event"))
  }

  // `profile.adding` names the tab only during the synchronous `tabAdded`, and is reset even if
  // that throws.
  const announce = (tab: TabRecord, view: View) => {
    const { profile } = tab
    const { extensions } = profile.session
    profile.adding = tab.id
    try {
      extensions.tabAdded(view.page, browser.window.host)
    } finally {
      profile.adding = null
    }
    // If another tab is active, its page is reported as selected once more after the addition.
    // Without an active tab the new one stands in, and nothing is reported.
    const active = browser.tabs.get(profile.activeTabId ?? tab.id)
    if (active?.view && active.view !== view) extensions.tabSelected(active.view.page)
  }

  // The order matters: `tab.view` and `tabOfPage` are set before `announce`, so that whoever is
  // told of the page can already find its tab through `idOf`.
  const attach = (tab: TabRecord, view: View) => {
    const { page } = view
    view.setBorderRadius(PAGE_RADIUS)
    tab.view = view
    tab.reached = undefined
    browser.pageEngines.attached(tab, view)
    tabOfPage.set(page.id, tab.id)
    announce(tab, view)
    if (browser.tabs.isDriven(tab.id)) page.setBackgroundThrottling(false)
    // The watcher isn't running yet, so an address that the page already has is remembered here.
    if (page.url()) browser.tabs.remember(tab, page.url(), page.title(), false)
    page.handle(answerPage(browser, tab, page))
    tab.watcher = watch(tab, view)
  }

  return {
    attach,
    // Gives undefined for a page that was never attached or has been let go.
    idOf: ({ id }: Pick<Page, "id">): TabId | undefined => tabOfPage.get(id),
    letPageGo: (page: Page) => void tabOfPage.delete(page.id),
  }
}
