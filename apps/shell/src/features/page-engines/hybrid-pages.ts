/*
 * Shows each tab in either of two engines within one window, and moves it when its address belongs
 * to the other one. A move starts in switchPage, which swaps at once or first asks the page
 * whether it may be left; the answer comes back through switched or stayed. swap closes the old
 * page, notes the new engine and wakes the tab, whose new page then waits in whenSignedIn for
 * cookies. The engine noted for a tab outranks the one its address would get.
 */
import type { EngineTrialForm, Page, PageEngine, PageHistory, Session, SessionFailed } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import type { TabRecord } from "../../core/state/records.ts"
import { historyOf, live, urlOf } from "../../core/tabs/browser-model.ts"
import { sameSite } from "../../core/tabs/link-sites.ts"
import type { PageEngines } from "./page-engines.ts"
import { engineOf, otherEngine, type SiteEngines, savedSiteEngines, toggledEngine, trialUrl } from "./site-engines.ts"
import { switchedHistory } from "./switched-history.ts"
import { trialPage, trialState } from "./trial-page.ts"

type Trial = Extract<EngineTrialForm, { readonly current: "Hybrid" }>

const CARRY_COOKIES_TIMEOUT = "2 seconds"

/** A page on its way into the other engine. */
interface Switch {
  readonly url: string
  readonly history: PageHistory | null
  /** It stays on its site, where the user may be signed in. */
  readonly keepsSignIn: boolean
}

/** Both engines show their pages in this window, each site in its own. */
export const makeHybridPages = (
  browser: Pick<Cores, "engine" | "overlays" | "persistence" | "profiles" | "runFork" | "tabs" | "window">,
  trial: Trial,
  saved: SiteEngines,
  save: (text: string) => void,
): PageEngines => {
  let siteEngines = saved
  /** Of every tab that had a page, or was moved. */
  const engines = new WeakMap<TabRecord, PageEngine>()
  // Moves that wait for a page's answer. takePending removes what it returns, so that an answer is
  // used once.
  const pending = new Map<TabId, Switch>()
  /** Their next page gets all cookies of the engine that they left. */
  const signedIn = new WeakSet<TabRecord>()

  const siteEngine = (origin: string) => engineOf(siteEngines, origin)
  const engineForAddress = (url: string): PageEngine => {
    const address = trialUrl(url)
    // Addresses that trialUrl refuses, such as files, belong to Chromium.
    return address ? siteEngine(address.origin) : "Chromium"
  }
  const engineOfTab = (tab: TabRecord) => engines.get(tab) ?? engineForAddress(urlOf(tab))

  const createPage = (session: Session, engine: PageEngine) =>
    engine === "WebKit" ? trial.createWebKit(session) : browser.engine.createPageView(session)

  /** A page that went somewhere meanwhile is left alone. */
  const loadAfter = (carrying: Effect.Effect<void, SessionFailed>, page: Page, load: () => void) =>
    void browser.runFork(
      carrying.pipe(
        Effect.timeout(CARRY_COOKIES_TIMEOUT),
        Effect.catchCause((cause) => Effect.logWarning("Could not carry cookies between engines", cause)),
        Effect.andThen(
          Effect.sync(() => {
            // An empty address and no loading mean that the page is still unused. A timeout or
            // failure of the cookies is logged and ends up here as well, so the page loads
            // regardless.
            if (!page.isDestroyed() && page.url() === "" && !page.isLoading()) load()
          }),
        ),
      ),
    )

  const swap = (tab: TabRecord, { url, history, keepsSignIn }: Switch) => {
    if (browser.tabs.finding?.tab === tab.id) browser.tabs.stopFinding()
    // Worked out before the lines below change the noted engine and the tab's address, both of
    // which engineOfTab reads.
    const engine = otherEngine(engineOfTab(tab))
    browser.tabs.closePage(tab)
    // Must be set before the tab is selected or woken, because createView asks for the engine when
    // it builds the new page.
    engines.set(tab, engine)
    if (keepsSignIn) signedIn.add(tab)
    Object.assign(tab, { url, committed: null, history })
    browser.persistence.changed(tab.profile)
    if (browser.tabs.isShown(tab.id)) browser.tabs.select(tab.id)
    else browser.tabs.wake(tab)
    browser.window.publish()
  }

  const switchPage = (tab: TabRecord, url: string) => {
    // A page that is already being asked isn't asked twice.
    if (browser.tabs.isUnloading(tab.id)) return
    const next = {
      url,
      history: switchedHistory(historyOf(tab), url),
      keepsSignIn: sameSite(urlOf(tab), url),
    }
    // A tab without a live page, or one in WebKit, moves without asking. A live page in Chromium
    // may object, so its move waits.
    if (!live(tab) || engineOfTab(tab) === "WebKit") return swap(tab, next)
    // Stored before asking, since switched does nothing for a tab without an entry here.
    pending.set(tab.id, next)
    browser.tabs.closeAsking(tab.id, false)
  }

  const takePending = (id: TabId) => {
    const next = pending.get(id)
    pending.delete(id)
    return next
  }

  const toggleSite = (page: string) => {
    siteEngines = toggledEngine(siteEngines, new URL(page).origin)
    save(savedSiteEngines.write(siteEngines))
    const tab = browser.tabs.active()
    // A tab can already be where its site now goes. If a Netflix tab was kept in Chromium and the
    // site is toggled from WebKit to Chromium, the choice is saved and the page stays.
    if (tab && engineOfTab(tab) !== engineForAddress(page)) switchPage(tab, page)
    else browser.window.publish()
  }

  return {
    createView: (tab) => createPage(tab.profile.session, engineOfTab(tab)),
    createPeek: ({ session }, url) => createPage(session, engineForAddress(url)),
    attached: (tab, view) => void engines.set(tab, trial.isChromium(view) ? "Chromium" : "WebKit"),
    keepInChromium: (tab) => void engines.set(tab, "Chromium"),

    whenSignedIn: (tab, page, url, load) => {
      // Reading the mark also removes it, so one page after a swap gets the "Replace" and later
      // ones get "Fill".
      const isSignedIn = signedIn.delete(tab)
      const engine = engineOfTab(tab)
      // A WebKit page waits for cookies every time it comes through here, a Chromium page only
      // right after a move within its site.
      if (!trialUrl(url) || (engine === "Chromium" && !isSignedIn)) return load()
      // The tab may have been given another page during the wait.
      const loadIfShown = () => tab.view?.page === page && load()
      const carrying = trial.carryCookies(tab.profile.session, url, engine, isSignedIn ? "Replace" : "Fill")
      loadAfter(carrying, page, loadIfShown)
    },
    whenPeekSignedIn: ({ session }, page, url, load) => {
      if (engineForAddress(url) === "Chromium") load()
      else loadAfter(trial.carryCookies(session, url, "WebKit", "Fill"), page, load)
    },

    openedOutside: () => false,
    navigated: (tab, url) => {
      // False leaves the navigation to the tab; true means that the move to the other engine has
      // taken it over.
      if (engineForAddress(url) === engineOfTab(tab)) return false
      switchPage(tab, url)
      return true
    },
    switched: (id) => {
      // The waiting move is taken out even if the tab is gone by now, so no entry stays behind.
      const [tab, next] = [browser.tabs.get(id), takePending(id)]
      if (!tab || !next) return false
      swap(tab, next)
      return true
    },
    stayed: (id) => void takePending(id),

    state: () => {
      const tab = browser.tabs.active()
      return trialState(browser, true, tab ? engineOfTab(tab) : "Chromium", siteEngine)
    },
    actions: {
      OpenInOtherEngine: () => {
        const [tab, page] = [browser.tabs.active(), trialPage(browser, true)]
        if (page === undefined) return
        browser.overlays.closeIfShowing("Settings")
        if (tab) switchPage(tab, page)
      },
      ToggleSiteEngine: () => {
        const page = trialPage(browser, true)
        if (page !== undefined) toggleSite(page)
      },
    },
  }
}
