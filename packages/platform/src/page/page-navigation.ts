import { setTimeout } from "node:timers/promises"
import type { Protocol } from "devtools-protocol"
import { unlessGone } from "./answers.ts"
import type { ControlledFrame } from "./controlled-frame.ts"
import type { LocalFiles } from "./local-files.ts"
import type { NativePageEvent } from "./page-event.ts"
import { type PageHistory, SessionHistory } from "./session-history.ts"

export interface AbortedLoad {
  readonly url: string
  readonly code: number
  readonly reason: string
  readonly isMainFrame: boolean
}

const VIEW_SOURCE = "view-source:"
const HISTORY_REST = 10
const HISTORY_PATIENCE_MS = 200
const ERR_ABORTED = -3
const ERR_INVALID_URL = -300
const ERR_DISALLOWED_URL_SCHEME = -301
/** Shortly after a commit Chromium still refuses to touch the history. */
const RESET_TRIES = 100

const withoutFragment = (url: string): string => url.replace(/#.*$/s, "")

/** What a page without a title is called. */
const displayUrl = (url: string): string => url.replace(/^https?:\/\//, "").replace(/^([^/]*)\/$/, "$1")

/** Where a page is and where it goes. Everything readable is a mirror that answers at once. */
export class PageNavigation {
  readonly history = new SessionHistory()
  title = ""
  isLoading = false
  /** On the way to another document, with the present one still there. */
  isLeaving = false
  readonly #emit: (event: NativePageEvent) => void
  /** Gives the page's frame, which may first have to be made. */
  readonly #open: () => Promise<ControlledFrame>
  readonly #addresses: () => LocalFiles
  #frame: ControlledFrame | undefined
  #committedUrl = ""
  /** Addresses that we ourselves are on the way to; everything else is the page's own doing. */
  readonly #ownLoads = new Set<string>()
  #wanted: string | undefined
  #failedUrl: string | undefined
  /** Whatever Chromium holds in its own history has to go at the next commit, the frame's blank document above all. */
  #isFresh = false
  /** The main frame's last start: its loader, and whether it goes through the history or reloads. */
  #started = { url: "", loaderId: "", isRevisit: false }
  /** On the way to an entry that only we still have. */
  #stepping: -1 | 1 | undefined
  /** Where the page was scrolled to when it was last there. */
  #returning: string | undefined
  #isHistoryStale = false
  #reading: Promise<void> | undefined

  constructor(
    open: () => Promise<ControlledFrame>,
    emit: (event: NativePageEvent) => void,
    addresses: () => LocalFiles,
  ) {
    this.#open = open
    this.#emit = emit
    this.#addresses = addresses
  }

  /** The address on the way, else the one that is there. */
  get url(): string {
    return this.#wanted ?? this.#committedUrl
  }

  /** Follows the page in a new, blank frame. */
  enter(frame: ControlledFrame): void {
    this.#frame = frame
    this.#isFresh = true
    const { session, targetId, tree } = frame
    const onMain = (method: string, run: (event: never) => void) =>
      session.on(method, (event: { frameId: string }) => {
        if (event.frameId === targetId) run(event as never)
      })
    session.on("Page.frameStartedNavigating", (event) => this.#start(event))
    onMain("Page.frameStartedLoading", () => this.#setLoading(true))
    onMain("Page.frameStoppedLoading", () => this.#setLoading(false))
    session.on("Page.domContentEventFired", () => {
      this.#scrollBack()
      this.#emit({ _tag: "DomReady" })
    })
    session.on("Page.loadEventFired", () => {
      this.#scrollBack()
      this.#returning = undefined
      this.#emit({ _tag: "FinishedLoad" })
    })
    tree.on("navigated", ({ frame: { ready, url: loaded }, frame: inner, info }) => {
      const url = this.#addresses().toShown(loaded)
      const mainFrame = inner === tree.main
      if (mainFrame) this.#commit(url, info)
      if (info.unreachableUrl === undefined)
        this.#emit({ _tag: "FrameNavigated", url, mainFrame, frame: inner, ready: ready.promise })
    })
    tree.on("movedInPage", ({ frame, url }) => {
      void this.#moveInPage(this.#addresses().toShown(url), frame === tree.main)
    })
  }

  /** The frame is gone; what was there is kept for the next one. */
  leave(): void {
    this.#frame = undefined
    this.isLeaving = false
    this.#setLoading(false)
    this.#ownLoads.clear()
    this.history.restore(this.history.all)
  }

  /** Resolves when the load has settled, finished or failed. */
  async load(url: string): Promise<void> {
    this.history.leaveUnloaded()
    await this.#go(url)
  }

  async restore(history: PageHistory): Promise<void> {
    this.history.restore(history)
    const current = this.history.current
    if (current === undefined) return
    this.title = current.title
    this.#isFresh = true
    await this.#go(current.url)
  }

  async step(delta: -1 | 1): Promise<void> {
    const step = this.history.step(delta)
    if (step === undefined) return
    const { url } = step.entry
    if (step._tag === "Live" && this.#frame && step.entry.id !== 0) {
      this.#ownLoads.add(withoutFragment(url))
      await unlessGone(this.#frame.session.send("Page.navigateToHistoryEntry", { entryId: step.entry.id }))
      return
    }
    await this.#go(url, delta)
  }

  async reload(ignoringCache = false): Promise<void> {
    if (this.#frame === undefined || this.history.current?.id === 0) return this.#go(this.url)
    const { session } = this.#frame
    this.#ownLoads.add(withoutFragment(this.#committedUrl))
    // Reloading by protocol reloads the whole window.
    if (ignoringCache) await unlessGone(session.send("Network.setCacheDisabled", { cacheDisabled: true }))
    this.#frame.tell("reload")
    if (!ignoringCache) return
    await this.#settled()
    await unlessGone(session.send("Network.setCacheDisabled", { cacheDisabled: false }))
  }

  forget(): void {
    this.history.forget()
    void this.#resetHistory()
  }

  /** Whether a request of the main frame is one that we asked for. */
  isOwn(url: string): boolean {
    return this.#ownLoads.delete(withoutFragment(this.#addresses().toShown(url)))
  }

  abort({ url: loaded, code, reason, isMainFrame }: AbortedLoad): void {
    const url = this.#addresses().toShown(loaded)
    if (isMainFrame) {
      if (code !== ERR_ABORTED && url !== this.#failedUrl && url !== this.#wanted) return
      if (url === this.#started.url) this.isLeaving = false
      this.#ownLoads.delete(withoutFragment(url))
      if (url === this.#wanted) this.#wanted = undefined
      if (code === ERR_ABORTED) this.#stepping = undefined
    }
    this.#emit({
      _tag: "LoadFailed",
      code,
      description: reason,
      mainFrame: isMainFrame,
      aborted: code === ERR_ABORTED,
    })
  }

  async #go(url: string, stepping?: -1 | 1): Promise<void> {
    this.#wanted = url
    this.#stepping = stepping
    const { session } = await this.#open()
    if (this.#wanted !== url) return
    this.#ownLoads.add(withoutFragment(url))
    try {
      const { errorText, loaderId } = await session.send(
        "Page.navigate",
        { url: this.#addresses().toLoaded(url) },
        { timeout: 0 },
      )
      if (errorText === undefined && loaderId !== undefined) return await this.#settled()
      // Nothing tells of a load that Chromium refuses from the start.
      if (errorText !== undefined && loaderId === undefined)
        this.abort({ url, code: ERR_DISALLOWED_URL_SCHEME, reason: "ERR_DISALLOWED_URL_SCHEME", isMainFrame: true })
      if (this.#wanted === url) this.#wanted = undefined
    } catch (cause) {
      if (session.isClosed) return
      const reason = cause instanceof Error ? cause.message : String(cause)
      this.abort({ url, code: ERR_INVALID_URL, reason, isMainFrame: true })
    }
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

  #start({ frameId, url, loaderId, navigationType }: Protocol.Page.FrameStartedNavigatingEvent): void {
    if (navigationType.toLowerCase().endsWith("samedocument")) return
    const mainFrame = frameId === this.#frame?.targetId
    if (mainFrame) {
      this.#started = {
        url: this.#addresses().toShown(url),
        loaderId,
        isRevisit: navigationType !== "differentDocument",
      }
      this.isLeaving = true
    }
    this.#emit({ _tag: "StartedNavigation", mainFrame, sameDocument: false })
  }

  #setLoading(isLoading: boolean): void {
    if (this.isLoading === isLoading) return
    this.isLoading = isLoading
    this.#emit({ _tag: isLoading ? "StartedLoading" : "StoppedLoading" })
  }

  #commit(address: string, { unreachableUrl, loaderId }: Protocol.Page.Frame): void {
    const isErrorPage = unreachableUrl !== undefined
    const url = this.#wanted === VIEW_SOURCE + address ? this.#wanted : address
    this.isLeaving = false
    this.#committedUrl = url
    this.#wanted = undefined
    this.#failedUrl = isErrorPage ? url : undefined
    this.#ownLoads.delete(withoutFragment(url))
    this.title = displayUrl(url)
    const isFirst = this.#isFresh || this.#stepping !== undefined
    if (this.#stepping) this.history.reach(this.#stepping)
    const current = isFirst ? this.history.current : undefined
    this.#returning = current?.url === url ? current.state : undefined
    this.#stepping = undefined
    this.#isFresh = false
    if (isFirst) this.history.replaceLive(url)
    else this.history.arrive(url, !(loaderId === this.#started.loaderId && this.#started.isRevisit))
    void (isFirst ? this.#resetHistory() : this.#readHistory())
    if (!isErrorPage) this.#emit({ _tag: "Navigated", url })
  }

  async #moveInPage(url: string, mainFrame: boolean): Promise<void> {
    if (mainFrame) {
      this.#committedUrl = url
      this.#wanted = undefined
      // Nothing follows that would tell of the new entry.
      await Promise.race([this.#readHistory(), setTimeout(HISTORY_PATIENCE_MS)])
    }
    this.#emit({ _tag: "StartedNavigation", mainFrame, sameDocument: true })
    this.#emit({ _tag: "NavigatedInPage", url, mainFrame })
  }

  scrolled(position: unknown): void {
    this.history.describe({ state: JSON.stringify(position) })
  }

  /** A page that loads anew is shown where it was left. */
  #scrollBack(): void {
    const tree = this.#frame?.tree
    const [, x, y] = /^\[(\d+),(\d+)\]$/.exec(this.#returning ?? "") ?? []
    if (tree && y !== undefined) tree.send(tree.main, "scrollTo", [Number(x), Number(y)])
  }

  /** The page's own title, or the address as its stand-in. */
  setTitle(found: string): void {
    const title = this.#failedUrl === undefined ? found : ""
    this.title = title || displayUrl(this.#committedUrl)
    this.history.describe({ title })
    this.#emit({ _tag: "TitleChanged", title: this.title, explicit: title !== "" })
  }

  /** Drops what Chromium holds beside the current page. */
  async #resetHistory(): Promise<void> {
    const session = this.#frame?.session
    for (let tries = 0; tries < RESET_TRIES && session && !session.isClosed; tries++) {
      const isReset = await session.send("Page.resetNavigationHistory").then(
        () => true,
        () => false,
      )
      if (isReset) return this.#readHistory()
      await setTimeout(10)
    }
  }

  /** One at a time, and once more when something changed meanwhile: a page can change its history in a loop. */
  #readHistory(): Promise<void> {
    this.#isHistoryStale = true
    this.#reading ??= this.#readUntilFresh().finally(() => {
      this.#reading = undefined
    })
    return this.#reading
  }

  async #readUntilFresh(): Promise<void> {
    for (;;) {
      this.#isHistoryStale = false
      const start = performance.now()
      await this.#readOnce()
      if (!this.#isHistoryStale) return
      // The more there is to read, the rarer it is read.
      await setTimeout((performance.now() - start) * HISTORY_REST)
    }
  }

  async #readOnce(): Promise<void> {
    const answer = this.#frame && (await unlessGone(this.#frame.session.send("Page.getNavigationHistory")))
    if (answer === undefined || this.#isHistoryStale) return
    const entries = answer.entries.map(({ id, url, title, userTypedURL }) => ({
      id,
      url: this.#addresses().toShown(userTypedURL === VIEW_SOURCE + url ? userTypedURL : url),
      title,
    }))
    const live = { entries, index: answer.currentIndex }
    // The frame's blank document is still there: the reset will tell again.
    if (entries.some(({ url }) => url === `about:blank#${this.#frame?.name}`)) return
    this.history.update(live)
    if (this.history.current?.url.startsWith(VIEW_SOURCE)) this.#committedUrl = this.history.current.url
  }
}
