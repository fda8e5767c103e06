import { join } from "node:path"
import { type ControlError, fail, hostOf, type PageStatus, type RequestName, shownAddress } from "@ferrune/control"
import type { Page } from "@ferrune/engine"
import { type ActionId, resolveInput, type TabId } from "@ferrune/protocol"
import { Clock, Effect } from "effect"
import type { Storage } from "../../core/storage/storage.ts"
import type { Focus } from "../driving/acting.ts"
import { pictureGuard } from "../driving/guarded-picture.ts"
import { guardingRequests } from "../driving/guarded-requests.ts"
import { guardReading } from "../driving/may-read.ts"
import { ELSEWHERE, type PageDriver } from "../driving/page-driver.ts"
import type { Approvals, PageQuestion } from "./approvals.ts"
import type { BrowserInterface } from "./browser-interface.ts"
import type { PageGuard } from "./page-guard.ts"
import type { PopupDriver } from "./popups.ts"
import { refuseText, refuseWaiting } from "./waiting-pages.ts"

const OUTSIDE_THE_PAGE: ReadonlySet<RequestName> = new Set(["tab_select", "tab_close", "tab_move"])
const ADDRESS_WITHIN_MS = 10_000
const ADDRESS_CHECK_MS = 50

interface RoadOptions {
  readonly browser: BrowserInterface
  readonly driver: PageDriver
  readonly popups: PopupDriver
  readonly approvals: Approvals
  readonly pageGuard: PageGuard
  readonly storage: Pick<Storage["Service"], "append">
  readonly userData: string
}

export type Road = ReturnType<typeof makeRoad>

/** What every request passes on its way to the browser and back. */
export const makeRoad = ({ browser, driver, popups, approvals, pageGuard, storage, userData }: RoadOptions) => {
  const clients = new Set<number>()
  /** When each driven tab was last used. */
  const driven = new Map<TabId, number>()
  /** Where pages stand that agents are leading elsewhere. */
  const led = new Map<Page, string>()
  const log = join(userData, "agent-log.ndjson")
  const { guardSite } = approvals

  const publishAgents = () => browser.setAgent({ clients: clients.size, driving: [...driven.keys()] })

  const note = Effect.fnUntraced(function* (client: number, request: RequestName, tab: TabId | null) {
    const time = new Date(yield* Clock.currentTimeMillis).toISOString()
    yield* Effect.forkDetach(storage.append(log, JSON.stringify({ time, client, request, tab })))
  })

  const countClient = (client: number) => {
    if (clients.has(client)) return
    clients.add(client)
    publishAgents()
  }

  const pageOf = (tab: TabId): Page | undefined => browser.wakePage(tab) ?? popups.pageOf(tab)

  const tabContents = (tab: TabId): Effect.Effect<Page, ControlError> =>
    Effect.suspend(() => {
      const page = pageOf(tab)
      return page === undefined ? Effect.fail(fail("NoSuchTab", `No tab ${tab}`)) : Effect.succeed(page)
    })

  /** A tab that was asleep has no address until its page has come back. */
  const addressOf = Effect.fnUntraced(function* (page: Page) {
    for (
      let waited = 0;
      waited < ADDRESS_WITHIN_MS && page.url() === "" && page.isLoading();
      waited += ADDRESS_CHECK_MS
    )
      yield* Effect.sleep(ADDRESS_CHECK_MS)
    return page.url()
  })

  const drive = Effect.fnUntraced(function* (tab: TabId) {
    yield* tabContents(tab)
    popups.hold(tab)
    const isNew = !driven.has(tab)
    driven.set(tab, yield* Clock.currentTimeMillis)
    if (isNew) {
      publishAgents()
      yield* driver.attach(tab)
    }
    return tab
  })

  /** A document without an address of its own belongs to the page that opened it. */
  const ownerOf = (tab: TabId, url: string) =>
    url.startsWith("about:") ? Effect.catch(driver.pageUrlOf(tab), () => Effect.succeed(url)) : Effect.succeed(url)

  const guardAddress = (tab: TabId, url: string) =>
    Effect.andThen(approvals.guardExtension(popups.extensionOf(tab)), guardSite(url))

  /** Pages may go elsewhere while the user is asked, so what counts is where they are in the end. */
  const guardPage = Effect.fnUntraced(function* (tab: TabId, page: Page) {
    for (;;) {
      const url = yield* addressOf(page)
      yield* guardAddress(tab, url)
      yield* drive(tab)
      const owner = yield* ownerOf(tab, url)
      if (owner !== url) yield* guardSite(owner)
      if (hostOf(page.url()) === hostOf(url)) return
    }
  })

  const enterBrowser = Effect.fnUntraced(function* (client: number, request: RequestName) {
    countClient(client)
    yield* note(client, request, null)
  })

  const enter = Effect.fnUntraced(function* (client: number, request: RequestName, asked: TabId | undefined) {
    countClient(client)
    const tab = asked ?? browser.activeTabId()
    yield* note(client, request, tab)
    if (tab === null) return yield* fail("NoSuchTab", "No tab is open")
    // Nothing wakes a tab in order to close it.
    if (request === "tab_close" && browser.hasTab(tab)) return tab
    if (OUTSIDE_THE_PAGE.has(request)) yield* drive(tab)
    else yield* guardPage(tab, yield* tabContents(tab))
    return tab
  })

  const activeUrl = () => {
    const tab = browser.activeTabId()
    return (tab === null ? undefined : browser.wakePage(tab))?.url() ?? ""
  }

  /** For what may be another one after the question. */
  const guardCurrent = Effect.fnUntraced(function* (urlOf: () => string) {
    for (;;) {
      const url = urlOf()
      yield* guardSite(url)
      if (hostOf(urlOf()) === hostOf(url)) return
    }
  })

  /** For what the browser does with whatever is active, or was closed last. */
  const guardAction = (id: ActionId) =>
    Effect.andThen(guardCurrent(activeUrl), id === "ReopenClosedTab" ? guardCurrent(browser.closedUrl) : Effect.void)

  /** For what is read of a page: it may have gone to a site meanwhile that the user was not asked about. */
  const reading = Effect.fnUntraced(function* <Value>(tab: TabId, read: Effect.Effect<Value, ControlError>) {
    const page = yield* tabContents(tab)
    const host = hostOf(page.url())
    const { value } = yield* guardingRequests(page, guardSite, read, false)
    if (hostOf(page.url()) !== host) yield* guardAddress(tab, page.url())
    return value
  })

  /** An answer counts for the origin that it was given for. What has none, such as a file, is alone with itself. */
  const approveOn = Effect.fnUntraced(function* (tab: TabId, { detail, ...question }: PageQuestion, frame?: string) {
    const page = yield* tabContents(tab)
    const originOf = () => {
      const { origin = "null" } = URL.parse(page.url()) ?? {}
      return origin === "null" ? page.url() : origin
    }
    const origin = originOf()
    const shown = shownAddress(yield* ownerOf(tab, page.url()))
    const whose = frame === undefined ? shown : `${shownAddress(frame)} in ${shown}`
    yield* approvals.approve({ ...question, detail: detail(whose) })
    if (originOf() !== origin) return yield* fail("NotAvailable", ELSEWHERE)
  })

  /** `frame` is the address of the frame that the field is in, unless that is the page's own. */
  const askSensitive = (tab: TabId, sensitive: boolean, frame: string | undefined) => {
    const message = "Type into a password or card field?"
    const question: PageQuestion = { kind: "sensitive-field", message, detail: (site) => `On ${site}` }
    return sensitive ? approveOn(tab, question, frame) : Effect.void
  }

  const guardSites = (urls: ReadonlyArray<string>) => Effect.forEach(urls, guardSite, { discard: true })

  /** Gives the address of the frame that holds the element, unless that is the page's own. */
  const guardRef = (tab: TabId, ref: string) =>
    Effect.map(Effect.tap(driver.frameUrlsOf(tab, ref), guardSites), ([innermost]) => innermost)

  /** What is typed goes wherever the focus is, which may move while the user is asked, but not afterwards. */
  const guardFocus = Effect.fnUntraced(function* (tab: TabId): Effect.fn.Return<Focus, ControlError> {
    const { url } = yield* tabContents(tab)
    const host = hostOf(url())
    for (let last = ""; ; ) {
      const { focus, urls } = yield* driver.focusOf(tab)
      const { sensitive } = focus
      const place = [sensitive, ...urls.map(hostOf)].join()
      if (place === last || place === "false") {
        return hostOf(url()) === host ? focus : yield* fail("NotAvailable", ELSEWHERE)
      }
      yield* guardSites(urls)
      yield* askSensitive(tab, sensitive, urls[0])
      last = place
    }
  })

  const allowedUrl = Effect.fnUntraced(function* (input: string) {
    const url = resolveInput(input, browser.agentState().searchEngine)
    if (!/^https?:\/\//i.test(url) && url !== "about:blank") {
      const shown = url.slice(0, 60)
      return yield* fail("Denied", `Agents may open http, https and about:blank URLs only, not ${shown}`)
    }
    yield* guardSite(url)
    return url
  })

  const act = (
    tab: TabId,
    timeoutMs: number,
    action: Effect.Effect<unknown, ControlError>,
  ): Effect.Effect<PageStatus, ControlError> =>
    Effect.gen(function* () {
      const before = driver.navigations(tab)
      const acted = Effect.raceFirst(Effect.andThen(action, driver.settle(tab, timeoutMs)), refuseWaiting(browser, tab))
      const { isLate } = yield* guardingRequests(yield* tabContents(tab), guardSite, acted)
      if (isLate) yield* driver.settle(tab, timeoutMs)
      yield* driver.refuseChooser(tab)
      return yield* driver.status(tab, before)
    }).pipe(
      // As popups do once they have had their answer.
      Effect.mapError((error) =>
        error.reason === "NoSuchTab" ? fail("NoSuchTab", `No tab ${tab}: it has closed meanwhile`) : error,
      ),
    )

  /** The tab's page, which lets go of it also when it hangs. */
  const leaving = (tab: TabId) =>
    tabContents(tab).pipe(
      Effect.tap((page) => refuseText(tab, page)),
      Effect.tap(({ endIfHanging }) => endIfHanging ?? Effect.void),
    )

  /** A page with a dialog open goes nowhere until that is answered. */
  const load = Effect.fnUntraced(function* (tab: TabId, url: string, timeoutMs: number) {
    const page = yield* tabContents(tab)
    const loading = Effect.suspend(() => {
      led.set(page, page.url())
      return Effect.raceFirst(page.loadAndWait(url), driver.untilDialog(tab))
    })
    const acted = act(tab, timeoutMs, Effect.andThen(leaving(tab), Effect.timeoutOption(loading, timeoutMs)))
    return yield* Effect.ensuring(
      acted,
      Effect.sync(() => led.delete(page)),
    )
  })

  /** The address of the page that started a download, or the file's own where an agent leads the page there itself. */
  const starterOf = (page: Page, url: string): string => {
    const starters = led.get(page) === page.url() ? [] : [page.url(), browser.openerOf(page)?.url()]
    return starters.find((address) => address && address !== "about:blank") ?? url
  }

  const release = (tab: TabId) =>
    Effect.gen(function* () {
      driven.delete(tab)
      yield* driver.forget(tab)
      popups.close(tab)
    })

  const releaseAll = Effect.gen(function* () {
    for (const tab of [...driven.keys()]) yield* release(tab)
    approvals.forgetGrants()
    pageGuard.forget()
    publishAgents()
  })

  const releaseIdle = Effect.fnUntraced(function* (idleMs: number) {
    const now = yield* Clock.currentTimeMillis
    const idle = [...driven].filter(([, used]) => now - used > idleMs)
    for (const [tab] of idle) yield* release(tab)
    if (idle.length > 0) publishAgents()
  })

  return {
    enterBrowser,
    enter,
    drive,
    tabContents,
    reading,
    approveOn,
    askSensitive,
    guardSites,
    guardRef,
    guardFocus,
    allowedUrl,
    act,
    leaving,
    load,
    starterOf,
    release,
    releaseAll,
    releaseIdle,
    publishAgents,
    leave: (client: number) => {
      if (clients.delete(client)) publishAgents()
    },
    leaveAll: () => clients.clear(),
    /** Before anything comes before the user. Much may have changed by then. */
    whenKeysRest: Effect.promise(async () => browser.window.whenKeysRest?.()),
    outsidePrivate: Effect.suspend(() =>
      browser.privateOnScreen()
        ? Effect.fail(fail("NotAvailable", "A Private profile is on screen, which agents cannot use"))
        : Effect.void,
    ),
    visibleTabs: (tabs: ReadonlyArray<TabId>): Effect.Effect<void, ControlError> => {
      const missing = tabs.find((id) => !browser.hasTab(id))
      return missing === undefined ? Effect.void : Effect.fail(fail("NoSuchTab", `No tab ${missing}`))
    },
    guardAction,
    guardPicture: pictureGuard(approvals.mayRead),
    guardReading: (url: string) => guardReading(approvals.mayRead, url),
  }
}
