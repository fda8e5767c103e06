import { setTimeout } from "node:timers/promises"
import type { PageHistory } from "@ferrune/engine"
import type { Protocol } from "devtools-protocol"
import type { DevToolsSession } from "../../devtools.ts"
import type { AbortedLoad } from "../../shared/host-events.ts"
import { MAX_TITLE } from "../../shared/max-title.ts"
import { CHROMIUM_PAGE } from "../../shared/outside-address.ts"
import type { Departure } from "../../shared/page-channels.ts"
import { withoutFragment } from "../../shared/without-fragment.ts"
import { unlessGone } from "../../unless-gone.ts"
import { type ControlledFrame, DENIED_URL } from "../frames/controlled-frame.ts"
import { tellStanding } from "../frames/document-standing.ts"
import type { DocumentInfo } from "../frames/frame-tree.ts"
import type { NativePage } from "../page.ts"
import { FrameHistory, VIEW_SOURCE } from "./frame-history.ts"
import { mayResend } from "./navigation-guard.ts"
import { type LiveHistory, SessionHistory } from "./session-history.ts"
import { returnStorage } from "./tab-storage.ts"
import { bypassCacheOnce } from "./uncached-load.ts"

const HISTORY_PATIENCE_MS = 200
const STARTS_WITHIN_MS = 5_000
/** As Chromium does it in a page that is shown, which one that failed isn't. */
const RETRIES_AFTER_MS = [1_000, 5_000, 30_000]
const LACKS_NETWORK = /^ERR_(INTERNET_DISCONNECTED|NETWORK_CHANGED)$/
const ERR_ABORTED = -3
const ERR_INVALID_URL = -300
const ERR_DISALLOWED_URL_SCHEME = -301

const PDF_NAME = /^[^?#]*\/([^/?#]+\.pdf)(?:[?#]|$)/i

const INVISIBLE = /[\p{C}\p{Zl}\p{Zp}]/u

const decoded = (name: string): string =>
  name.replace(/(?:%[\da-f]{2})+/gi, (codes) => {
    try {
      const text = decodeURIComponent(codes)
      return INVISIBLE.test(text) ? codes : text
    } catch {
      return codes
    }
  })

/** What a page without a title is called. */
const displayUrl = (url: string): string =>
  decoded(
    PDF_NAME.exec(url)?.[1] ??
      url.replace(/^https?:\/\/(?:[^/?#]*@)?|^file:[^?#]*\/(?=.)/, "").replace(/^([^/]*)\/$/, "$1"),
  )

/** Where we are taking the page. */
interface Journey {
  /** Nothing once the page that is there has moved within itself meanwhile. */
  readonly url: string | undefined
  /** Where an extension leads, the address shows only once its page is there: the one before it would pass for it. */
  readonly isUsers: boolean
  /** To an entry that only we still have. */
  readonly stepping: number | undefined
}

/** The main frame's last start. */
interface Start {
  readonly loader: string
  readonly kind: "New" | "Reload" | "History"
  /** It was our doing. */
  readonly isTaken: boolean
}

/** The document that is there. */
interface Present {
  readonly url: string
  /** Its reason comes another way, before or after it. */
  readonly isErrorPage: boolean
  /** What the page was called that can't be reached now. */
  readonly unreachedTitle: string
  /** The error page is there for want of a network. */
  readonly lacksNetwork: boolean
  /** It came of a form, which nobody but its user sends again. */
  readonly isOfForm: boolean
}

const NOTHING: Present = { url: "", isErrorPage: false, unreachedTitle: "", lacksNetwork: false, isOfForm: false }

/** Chromium encodes letters such as ä before it asks for the address. */
const requested = (url: string): string => withoutFragment(URL.parse(url)?.href ?? url)

/** Where a page is and where it goes. Everything readable is a mirror that answers at once. */
export class PageNavigation {
  readonly history = new SessionHistory()
  title = ""
  isLoading = false
  /** On the way to another document, with the present one still there. */
  isLeaving = false
  #lastStart: Start = { loader: "", kind: "New", isTaken: false }
  /** The command that takes the page elsewhere, until the page has started or won't. */
  #taking: Promise<unknown> | undefined
  readonly #page: NativePage
  #frame: ControlledFrame | undefined
  #live: FrameHistory | undefined
  #present = NOTHING
  /** Addresses that we ourselves are on the way to; everything else is the page's own doing. */
  readonly #ownLoads = new Set<string>()
  #journey: Journey | undefined
  /** Where we took the page last, be it that it never came there. */
  #lastWanted = ""
  #attempts = 0
  #failure: AbortedLoad | undefined
  #isRetrying = false
  /** Where a form goes, by the page's word until its request is seen, which it never is where a service worker answers. */
  postedTo: string | undefined
  #isAsking = false
  /** The user agreed to send it once more. */
  isResent = false
  /** Whatever Chromium holds in its own history has to go at the next commit, the frame's blank document above all. */
  #isFresh = false
  /** The state that the page had when it was last there. */
  #returning: string | undefined
  /** The document was lost, or never came: loading it again is no fresh start. */
  #isInterrupted = false
  /** Another page leads to the next address, which goes on from the document that the frame has. */
  isLed = false

  constructor(page: NativePage) {
    this.#page = page
  }

  /** The address that the user wants, else the one that is there. */
  get url(): string {
    const { url, isUsers } = this.#journey ?? {}
    return (isUsers ? url : undefined) ?? (this.#present.url || (url ?? ""))
  }

  /** The address of what is there, wherever the page is on its way to. Empty before the first. */
  get present(): string {
    return this.#present.url
  }

  /** Of the main frame's last start. */
  get kind(): Start["kind"] {
    return this.#lastStart.kind
  }

  /** Where we are taking the page. */
  get destination(): string | undefined {
    return this.#journey?.url
  }

  /** On the way to where we take the page, redirects included. */
  get isTaken(): boolean {
    return this.isLeaving && this.#lastStart.isTaken
  }

  /** Before its first one, a frame answers nothing while a server or a sign-in is waited for. */
  get hasDocument(): boolean {
    return this.#frame !== undefined && !this.#isFresh
  }

  /** Follows the page in a new, blank frame. */
  enter(frame: ControlledFrame): void {
    this.#frame = frame
    this.#live = new FrameHistory(frame, (live) => this.#frame === frame && this.#takeHistory(live))
    this.#isFresh = true
    const { session, targetId, tree } = frame
    const isTaken = () => this.isTaken || this.#page.isLeft
    this.#page.dialogs.watch(frame, isTaken, () => this.#frame === frame && this.#page.renew())
    const onMain = (method: string, run: (event: never) => void) =>
      session.on(method, (event: { frameId: string }) => {
        if (event.frameId === targetId) run(event as never)
      })
    session.on("Page.frameStartedNavigating", (event) => this.#start(event))
    onMain("Page.frameRequestedNavigation", ({ reason, url }: Protocol.Page.FrameRequestedNavigationEvent) => {
      this.postedTo = reason === "formSubmissionPost" ? url : undefined
    })
    onMain("Page.frameStoppedLoading", () => this.#setLoading(false))
    session.on("Page.domContentEventFired", () => {
      this.#returnState()
      this.#page.tell({ _tag: "DomReady" })
    })
    session.on("Page.loadEventFired", () => {
      this.#returnState()
      this.#returning = undefined
      this.#page.tell({ _tag: "FinishedLoad" })
    })
    tree.on("navigated", ({ frame, info }) => {
      const url = this.#toShown(frame.url)
      const mainFrame = frame === tree.main
      if (mainFrame) this.#commit(url, info)
      if (info.unreachableUrl === undefined)
        this.#page.tell({ _tag: "FrameNavigated", url, mainFrame, frame, document: frame.document })
    })
    tree.on("movedInPage", ({ frame, url }) => {
      void this.#moveInPage(this.#toShown(url), frame === tree.main)
    })
  }

  /** Nothing more will come of the load that was under way. */
  halt(): void {
    this.#isInterrupted = true
    this.isLeaving = false
    this.#setLoading(false)
  }

  /** The frame is gone; what was there is kept for the next one. */
  leave(): void {
    this.#frame = undefined
    this.#live = undefined
    this.halt()
    this.#ownLoads.clear()
    this.history.restore(this.history.all)
  }

  /** Resolves when the load has settled, finished or failed. */
  async load(url: string, isUsers = true): Promise<void> {
    this.history.leaveUnloaded()
    await this.#go(url, { url }, undefined, isUsers)
  }

  async restore(history: PageHistory): Promise<void> {
    this.history.restore(history)
    tellStanding(this.#page, [])
    const current = this.history.current
    if (current === undefined) return
    this.title = current.title
    this.#isFresh = true
    this.#journey = { url: current.url, isUsers: true, stepping: undefined }
    const frame = current.state === undefined ? undefined : await unlessGone(this.#page.opened())
    if (frame) await returnStorage(frame, current.url, current.state)
    await this.#go(current.url, { url: current.url })
  }

  async step(delta: number, isUsers = true): Promise<void> {
    if (this.history.isGuessed) await this.#live?.read()
    const step = this.history.step(delta)
    if (step === undefined) return
    const { url } = step.entry
    if (step._tag === "Kept" || step.entry.id === 0 || !this.#frame) return this.#go(url, {}, delta, isUsers)
    // A step to the same address is one of a frame within the page.
    if (url !== this.#present.url && !(await this.#mayDepart({ step: delta }, url, isUsers))) return
    this.#ownLoads.add(withoutFragment(url))
    if (this.#live) await this.#take(this.#live.goTo(step.entry.id))
  }

  async reload(ignoringCache = false): Promise<void> {
    const frame = this.#frame
    const hasDocument = this.history.current !== undefined && this.history.current.id !== 0
    if (frame === undefined || !hasDocument) {
      const url = this.url || this.#lastWanted
      return url === "" ? undefined : this.#go(url, {})
    }
    if (!(await this.#mayDepart({}, this.#present.url))) return
    if (this.#present.isOfForm && !(await this.#mayResend())) return
    this.isResent = this.#present.isOfForm
    this.postedTo = this.#present.isOfForm ? this.#present.url : undefined
    if (ignoringCache) await unlessGone(bypassCacheOnce(this.#page.pages.devtools, frame))
    this.#ownLoads.add(withoutFragment(this.#present.url))
    // Reloading by protocol reloads the whole window.
    if (this.#frame === frame) await this.#take(unlessGone(frame.call("reload")))
  }

  /** One answer sends it once, however often a reload is asked for meanwhile. */
  async #mayResend(): Promise<boolean> {
    if (this.#isAsking) return false
    this.#isAsking = true
    try {
      return await mayResend(this.#page, this.#present.url)
    } finally {
      this.#isAsking = false
    }
  }

  /** Gives up the load that is under way; what has come of it stays. */
  stop(): void {
    this.#frame?.tell("stop")
  }

  /** Chromium has lost what was asked for, and tells nothing of it. What the page itself asked for may be no request to repeat. */
  resume(): void {
    if (!this.isLoading) return
    const { url, isUsers, stepping } = this.#journey ?? {}
    if (this.isLeaving && url !== undefined) void this.#go(url, {}, stepping, isUsers)
    else this.stop()
  }

  /** The network is back, though perhaps not all of it at once. */
  async retry(): Promise<void> {
    if (this.#isRetrying || !this.#present.lacksNetwork) return
    this.#isRetrying = true
    for (const pause of RETRIES_AFTER_MS) {
      await setTimeout(pause, undefined, { ref: false })
      const { lacksNetwork, isOfForm } = this.#present
      if (!lacksNetwork || this.isLoading || isOfForm || !this.#frame) break
      await this.reload()
    }
    this.#isRetrying = false
  }

  forget(): void {
    this.history.forget()
    void this.#live?.reset()
  }

  /** Whether we asked for this request of the main frame. Each load of ours counts for one. */
  takeOwn(url: string): boolean {
    return this.#ownLoads.delete(withoutFragment(this.#toShown(url)))
  }

  abort(load: AbortedLoad): void {
    if (load.isMainFrame && load.code !== ERR_ABORTED) {
      // What a page is refused leaves it as it was; a failure counts once its error page is there.
      this.#failure = load
      if (this.#present.isErrorPage && !this.isLeaving) this.#tellErrorPage()
      return
    }
    const url = this.#toShown(load.url)
    if (load.isMainFrame && url !== this.#journey?.url) this.#ownLoads.delete(withoutFragment(url))
    this.#tellFailure(load)
  }

  #tellErrorPage(): void {
    const failure = this.#failure
    const { localFiles } = this.#page.pages
    this.#failure = undefined
    if (failure === undefined || this.#frame === undefined) return
    this.#present = { ...this.#present, lacksNetwork: LACKS_NETWORK.test(failure.reason) }
    this.#tellFailure({ ...failure, ...(localFiles.isFile(failure.url) && localFiles.failureIn(this.#frame.tree)) })
    // Chromium would load the page again by itself, and its user would be asked about the certificate each time.
    if (failure.reason.startsWith("ERR_CERT_")) this.stop()
  }

  #tellFailure({ code, reason: description, isMainFrame: mainFrame }: Omit<AbortedLoad, "url">): void {
    this.#page.tell({ _tag: "LoadFailed", code, description, mainFrame, aborted: code === ERR_ABORTED })
  }

  async #go(url: string, departure: Departure, stepping?: number, isUsers = true): Promise<void> {
    const attempt = ++this.#attempts
    this.#journey = { url, isUsers, stepping }
    this.#lastWanted = url
    const frame = await unlessGone(this.#page.opened())
    const mayGo = frame !== undefined && (await this.#mayDepart(departure, url, isUsers))
    if (mayGo && attempt === this.#attempts) await this.#navigate(frame, url)
    // A page that lost its frame on the way still wants to go there when it gets another.
    if (attempt !== this.#attempts || !frame || frame.isGone) return
    this.#ownLoads.delete(requested(url))
    this.#journey = undefined
  }

  /** A document that is being left had its say, and answers nothing meanwhile. */
  async #mayDepart(departure: Departure, destination: string, isUsers = true): Promise<boolean> {
    this.#page.turnedAway.rest()
    return this.#isFresh || this.isLeaving || this.#page.leaving.mayDepart(departure, destination, isUsers)
  }

  /** Chromium answers such a command after it has told of the start: whatever starts later is the page's own doing. */
  async #take<Result>(command: Promise<Result>): Promise<Result> {
    this.#taking = command
    try {
      return await command
    } finally {
      if (this.#taking === command) this.#taking = undefined
    }
  }

  async #navigate({ session }: ControlledFrame, url: string): Promise<void> {
    const refuse = (code: number, reason: string) => this.#tellFailure({ code, reason, isMainFrame: true })
    const refuseScheme = () => refuse(ERR_DISALLOWED_URL_SCHEME, "ERR_DISALLOWED_URL_SCHEME")
    // A page that learnt the host that a file was served under could otherwise go from there to any other file.
    if (CHROMIUM_PAGE.test(url) || this.#toShown(url) !== url) return refuseScheme()
    const { isLed } = this
    this.isLed = false
    this.postedTo = undefined
    this.#ownLoads.add(requested(url))
    if (isLed && /^https?:/.test(url)) return this.#follow(session, url)
    try {
      const address = { url: this.#page.pages.toLoaded(url) }
      const { errorText, loaderId } = await this.#take(
        session.send<Protocol.Page.NavigateResponse>("Page.navigate", address, { timeout: 0 }),
      )
      if (loaderId !== undefined && errorText !== "net::ERR_ABORTED") await this.#settled()
      // Nothing else tells of a load that Chromium refuses from the start.
      else if (loaderId === undefined && errorText) refuseScheme()
    } catch (cause) {
      if (!session.isClosed) refuse(ERR_INVALID_URL, cause instanceof Error ? cause.message : String(cause))
    }
  }

  async #follow(session: DevToolsSession, url: string): Promise<void> {
    const started = new Promise((resolve) => {
      const stop = session.on(
        "Page.frameStartedNavigating",
        ({ frameId }) => frameId === this.#frame?.targetId && resolve(stop()),
      )
    })
    const expression = `location.replace(${JSON.stringify(url)})`
    await unlessGone(session.send("Runtime.evaluate", { expression, userGesture: true }))
    await Promise.race([started, session.closed, setTimeout(STARTS_WITHIN_MS)])
    await this.#settled()
  }

  async #settled(): Promise<void> {
    const session = this.#frame?.session
    if (!session || !this.isLoading) return
    await new Promise<void>((resolve) => {
      const stop = session.on("Page.frameStoppedLoading", ({ frameId }) => {
        if (frameId !== this.#frame?.targetId) return
        stop()
        resolve()
      })
      void session.closed.then(resolve)
    })
  }

  #start({ frameId, loaderId, navigationType, url }: Protocol.Page.FrameStartedNavigatingEvent): void {
    if (navigationType.toLowerCase().endsWith("samedocument") || url === DENIED_URL) return
    const mainFrame = frameId === this.#frame?.targetId
    if (mainFrame) {
      const kind =
        navigationType === "differentDocument" ? "New" : /^reload/.test(navigationType) ? "Reload" : "History"
      this.#lastStart = { loader: loaderId, kind, isTaken: this.#taking !== undefined }
      this.#failure = undefined
      this.isLeaving = true
      this.#taking = undefined
      if (this.#lastStart.isTaken && this.#frame) this.#page.dialogs.leaveBehind(this.#frame.session)
    }
    this.#page.tell({ _tag: "StartedNavigation", mainFrame, sameDocument: false })
    if (mainFrame) this.#setLoading(true)
  }

  #setLoading(isLoading: boolean): void {
    if (this.isLoading === isLoading) return
    this.isLoading = isLoading
    if (!isLoading) this.isLeaving = false
    this.#page.tell({ _tag: isLoading ? "StartedLoading" : "StoppedLoading" })
  }

  #commit(address: string, { unreachableUrl, loaderId }: DocumentInfo): void {
    const isErrorPage = unreachableUrl !== undefined
    const { url: wanted, stepping } = this.#journey ?? {}
    const url = wanted === VIEW_SOURCE + address ? wanted : address
    const isFirst = this.#isFresh || stepping !== undefined
    if (stepping) this.history.reach(stepping)
    const restored = this.history.current
    if (isFirst) this.history.replaceLive(url)
    else this.history.arrive(url, !(loaderId === this.#lastStart.loader && this.kind !== "New"))
    const entry = isFirst ? restored : this.history.current
    const title = (entry?.url === url && entry.title) || ""
    const returns = isFirst || isErrorPage || this.#isInterrupted || this.kind === "History"
    this.#returning = returns && entry?.url === url ? entry.state : undefined
    this.#present = {
      url,
      isErrorPage,
      unreachedTitle: isErrorPage ? title : "",
      lacksNetwork: false,
      isOfForm: this.postedTo !== undefined && withoutFragment(this.#toShown(this.postedTo)) === withoutFragment(url),
    }
    this.#journey = undefined
    this.isLeaving = false
    this.postedTo = undefined
    this.isResent = false
    this.#isFresh = false
    this.#isInterrupted = isErrorPage
    this.#ownLoads.delete(withoutFragment(url))
    this.title = (isFirst && !isErrorPage && title) || displayUrl(url)
    this.history.describe({ state: this.#returning, ...(isErrorPage && { title }) })
    void (isFirst ? this.#live?.reset() : this.#live?.read())
    if (isErrorPage) {
      // One that is stopped at once says none itself.
      this.setTitle("")
      this.#tellErrorPage()
    } else this.#page.tell({ _tag: "Navigated", url })
  }

  async #moveInPage(url: string, mainFrame: boolean): Promise<void> {
    if (mainFrame) {
      this.#present = { ...this.#present, url }
      this.#journey &&= { ...this.#journey, url: undefined }
      // Nothing follows that would tell of the new entry.
      await Promise.race([this.#live?.read(), setTimeout(HISTORY_PATIENCE_MS)])
    }
    this.#page.tell({ _tag: "StartedNavigation", mainFrame, sameDocument: true })
    this.#page.tell({ _tag: "NavigatedInPage", url, mainFrame })
  }

  /** A page that loads anew is shown as it was left. */
  #returnState(): void {
    const tree = this.#frame?.tree
    if (tree && this.#returning !== undefined) tree.send(tree.main, "return", this.#returning)
  }

  /** The page's own title, or the address as its stand-in. */
  setTitle(found: string): void {
    const { url, isErrorPage, unreachedTitle } = this.#present
    const title = isErrorPage ? "" : found.slice(0, MAX_TITLE)
    this.title = title || displayUrl(url)
    this.history.describe({ title: title || unreachedTitle })
    this.#page.tell({ _tag: "TitleChanged", title: this.title, explicit: title !== "" })
  }

  #takeHistory({ entries, index }: LiveHistory): void {
    this.history.update({ entries: entries.map((entry) => ({ ...entry, url: this.#toShown(entry.url) })), index })
    const { isErrorPage, unreachedTitle: title } = this.#present
    if (isErrorPage) this.history.describe({ title })
    const { url } = this.history.current ?? {}
    if (url?.startsWith(VIEW_SOURCE)) this.#present = { ...this.#present, url }
  }

  #toShown(url: string): string {
    return this.#page.pages.toShown(url)
  }
}
