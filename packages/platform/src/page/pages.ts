import type { RequestGuard } from "@ferrune/engine"
import type { DevTools, DevToolsSession } from "../devtools.ts"
import { Emitter } from "../emitter.ts"
import type { HostDocument } from "../host/host-document.ts"
import type { Asker } from "../session/askers.ts"
import type { AbortedLoad, FrameEvents, PageDialog } from "../shared/host-events.ts"
import { unlessGone } from "../unless-gone.ts"
import type { NativeWindow } from "../window/window.ts"
import type { Windows } from "../window/windows.ts"
import { BlankDocuments } from "./frames/blank-documents.ts"
import {
  type ControlledFrame,
  DENIED_URL,
  type FrameSurroundings,
  type PrepareTarget,
} from "./frames/controlled-frame.ts"
import { openCover } from "./frames/cover.ts"
import { FileDrags } from "./frames/file-drags.ts"
import { PageTargets } from "./frames/page-targets.ts"
import { SpareFrames } from "./frames/spare-frames.ts"
import { Interception, type PausedRequest, type RequestAnswer } from "./navigation/interception.ts"
import { LocalFiles } from "./navigation/local-files.ts"
import { mayLoseText } from "./navigation/navigation-guard.ts"
import { openPolicyOf } from "./navigation/open-policies.ts"
import { RequestRules } from "./navigation/request-rules.ts"
import { RequestWatch } from "./navigation/request-watch.ts"
import { ServedPages } from "./navigation/served-pages.ts"
import { WorkerRequests } from "./navigation/worker-requests.ts"
import { NativePage } from "./page.ts"
import { watchNavigations } from "./running/flood.ts"
import { FloodBrake } from "./running/flood-brake.ts"
import { HangWatch } from "./running/hang-watch.ts"
import type { Doing } from "./running/last-act.ts"
import { hearPage, takeKey } from "./scripts/page-messages.ts"
import { driverScript, type PageScript } from "./scripts/page-scripts.ts"
import { followPdfLinks, isPdf } from "./text/pdf.ts"
import { Spelling } from "./text/spelling.ts"
import { Turns } from "./turns.ts"
import { DeveloperTools } from "./windows/developer-tools.ts"
import type { DialogHandler } from "./windows/dialogs.ts"
import { ExtensionPages } from "./windows/extension-pages.ts"
import { Popups } from "./windows/popups.ts"
import { WindowGroups } from "./windows/window-groups.ts"

interface PagesEvents {
  /** A page has a new frame: its first one, or another after it moved or Chromium ended. */
  readonly framed: { readonly page: NativePage; readonly frame: ControlledFrame }
}

/** Every web page of the application. */
export class Pages extends Emitter<PagesEvents> {
  readonly interception = new Interception()
  readonly localFiles: LocalFiles
  readonly extensionPages = new ExtensionPages()
  readonly served = new ServedPages()
  readonly rules: RequestRules
  readonly requests: RequestWatch
  /** What runs in every frame of pages made from now on. */
  readonly scripts: Array<PageScript> = [driverScript()]
  /** Hears of every target of a page, also of one that is only kept ready, before it loads anything. */
  prepareTarget: PrepareTarget | undefined
  /** Hears of each worker that pages share before it runs. */
  prepareWorker: ((worker: DevToolsSession, url: string) => Promise<unknown>) | undefined
  /** Hears of each new frame as soon as it has a session. No page loads in the partition before this settles. */
  preparePartition: ((partition: string, session: DevToolsSession) => Promise<void>) | undefined
  /** Agrees to what follows from a program's act when nobody does anything there any more. */
  programGuard: RequestGuard | undefined
  /** Shows the dialogs of pages that are on screen; without it they are cancelled. */
  dialogHandler: DialogHandler<NativePage> | undefined
  /** What made a load fail knows the reason better than Chromium. */
  explainFailure = (_page: NativePage, load: AbortedLoad): AbortedLoad => load
  /** The name of a page's owner, such as an extension, where the user knows it better than the host. */
  nameOwner = (_url: string): string | undefined => undefined
  /** Asks in somebody's name whether another application may open the address. */
  openOutside = (_asker: Asker, _url: string): void => {}
  readonly spelling: Spelling
  readonly #windows: Windows
  readonly #turns = new Turns()
  #areRootsTold = false
  readonly #spares = new SpareFrames(() => this.#around)
  readonly popups = new Popups(
    () => this.#around,
    (opener, frame) => this.#adopt(opener, frame),
    () => this.#windows.all[0]?.host,
  )
  readonly #groups = new WindowGroups()
  readonly developerTools = new DeveloperTools(() => this.devtools)
  readonly #hangs = new HangWatch(() => this.all)
  readonly blanks = new BlankDocuments(
    (partition) => this.all.find((page) => page.partition === partition)?.navigation.present ?? "",
  )
  readonly #fileDrags = new FileDrags()
  readonly #byFrame = new Map<string, NativePage>()
  readonly #byTarget = new Map<string, NativePage>()
  /** Those that show the page of an extension. */
  readonly #covered = new WeakSet<ControlledFrame>()
  readonly #hosts = new WeakSet<HostDocument>()
  /** The next window's first address, by whose doing it opens. */
  readonly #agreed = new WeakMap<Doing, string>()
  /** No page has a frame before Chromium runs. */
  #around!: Promise<FrameSurroundings>

  constructor(windows: Windows) {
    super()
    this.#windows = windows
    this.rules = new RequestRules(windows, () => this.all)
    this.requests = new RequestWatch(windows, () => this.all)
    this.spelling = new Spelling(windows.chromium.profileFolder)
    this.localFiles = new LocalFiles(windows.chromium.files)
    windows.chromium.whenStarted((devtools) => {
      this.#around = this.#watch(devtools)
    })
    windows.leavePages = async (host) => {
      const here = this.all.filter(({ frame }) => frame?.host === host)
      await Promise.all([unlessGone(host.call("pages.sendGuestsAway")), ...here.map((page) => page.leave())])
    }
    windows.on("networkLost", () => this.all.forEach(({ navigation }) => navigation.resume()))
    new FloodBrake(windows)
    windows.on("opened", (host) => this.#areRootsTold && host.tell("pages.tellRoots"))
    windows.shortcuts.onControl = () => this.#awaitZoom()
    windows.on("pageKey", ({ frame, key }) => {
      const page = this.#byFrame.get(frame)
      if (page) takeKey(page, key, windows.shortcuts)
    })
    this.interception.onLed = ({ frameId, to }) => this.ofFrame(frameId)?.frame?.tree.lead(frameId, to)
    this.interception.onAnswer = async (answer) => {
      const page = this.ofFrame(answer.frameId)
      if (page) await Promise.all([page.gaps.answered(answer.frameId), openPolicyOf(answer, page)])
    }
    this.interception.onResponse = (response) => this.#groups.answered(response)
    this.interception.add(({ url }) => (url === DENIED_URL ? { _tag: "Deny" } : undefined))
    this.interception.add((request) => this.blanks.decide(request))
    this.interception.add((request) => this.#byTarget.get(request.frameId)?.decide(request))
    this.interception.add((request) => this.#decideOther(request))
    this.interception.add((request) => this.extensionPages.decide(request, () => this.#byTarget.has(request.frameId)))
    this.interception.add((request) =>
      this.localFiles.decide(request, () => this.ofFrame(request.frameId)?.frame?.tree),
    )
    this.interception.add((request) => this.served.decide(request, this.#byTarget.get(request.frameId)))
    this.interception.add((request) => {
      const opener = this.#byTarget.get(this.popups.takeFirstRequest(request) ?? "")
      if (opener) return this.rules.decideFirst(opener, request)
      const page = request.isDocument && this.#byTarget.get(request.frameId)
      return page ? this.rules.decide(page, request) : undefined
    })
  }

  /** From now on each document tells its worlds when it has its root, by "ferrunerooted". */
  tellRoots(): void {
    if (this.#areRootsTold) return
    this.#areRootsTold = true
    for (const { host } of this.#windows.all) if (host && !host.isClosed) host.tell("pages.tellRoots")
  }

  get devtools(): DevTools {
    return this.#windows.chromium.devtools
  }

  get all(): ReadonlyArray<NativePage> {
    return [...this.#byFrame.values()]
  }

  /** A page that is in no window yet. No other is prepared for the partition of one that stays alone in it. */
  create(partition: string, staysAlone = false): NativePage {
    const page = new NativePage(this, this.#windows.createView(), partition, async (host, needed) => {
      this.#listen(host)
      // A window that another page opened keeps that page waiting.
      const opened = await this.popups.frameFor(page, host)
      const destination = this.popups.leaderOf(page)?.url ?? page.navigation.destination
      const loaded = staysAlone ? undefined : page.whenLoaded()
      const wish = { destination, needed }
      const make = async () => this.popups.standIn(page, await this.#spares.take(host, partition, wish, loaded))
      return this.#register(opened ?? (await this.#turns.take(() => page.isShown, make)), page)
    })
    return this.#hear(page)
  }

  /** A frame of the partition that is there anyway: that of a page, or the one that waits for the next page. */
  async frameIn(partition: string): Promise<ControlledFrame | undefined> {
    const page = this.all.find(({ partition: own, frame }) => own === partition && frame?.session.isClosed === false)
    if (page?.frame) return page.frame
    const waiting = this.#windows.all.map(({ host }) => host && this.#spares.waiting(host, partition))
    return (await Promise.all(waiting)).find((frame) => frame !== undefined)
  }

  /** The address under which Chromium gets what we call `url`. */
  toLoaded(url: string): string {
    return this.served.toLoaded(this.extensionPages.toLoaded(this.localFiles.toLoaded(url)))
  }

  toShown(url: string): string {
    return this.served.toShown(this.extensionPages.toShown(this.localFiles.toShown(url)))
  }

  /** Asked before the window is there, which then asks for that address without another question. */
  async askAhead(doing: Doing | undefined, url: string, from: string): Promise<boolean> {
    const isAgreed = await this.askGuards(doing, url, from)
    if (isAgreed && doing) this.#agreed.set(doing, url)
    return isAgreed
  }

  /** Whether a document may be asked for that somebody's doing leads to. An answer from ahead counts once. */
  async askGuards(doing: Doing | undefined, url: string, from: string): Promise<boolean> {
    if (doing === undefined) return true
    if (this.#agreed.get(doing) === url) return this.#agreed.delete(doing)
    const guards = doing.size === 0 && this.programGuard ? [this.programGuard] : [...doing]
    for (const mayRequest of guards) if (!(await mayRequest(this.toShown(url), from, doing))) return false
    return true
  }

  /** The page that a frame of any depth belongs to. */
  ofFrame(frameId: string): NativePage | undefined {
    return this.#byTarget.get(frameId) ?? this.all.find((page) => page.frame?.tree.get(frameId))
  }

  /** The one that draws the page, also while the page is hidden in it. */
  windowOf({ frame }: NativePage): NativeWindow | undefined {
    return this.#windows.all.find(({ host }) => host !== undefined && host === frame?.host)
  }

  /** The other pages whose windows this one has, or finds by their names. */
  ledFrom(page: NativePage): ReadonlyArray<NativePage> {
    const group = page.frame ? [...this.#groups.around(page.frame.targetId)] : []
    return group.flatMap((targetId) => this.#byTarget.get(targetId) ?? []).filter((other) => other !== page)
  }

  /** The other pages of its site, which hear what this one tells them. */
  toldFrom(page: NativePage): ReadonlyArray<NativePage> {
    if (!page.url.startsWith("http")) return []
    const origin = URL.parse(page.url)?.origin
    const led = new Set([page, ...this.ledFrom(page)])
    return this.all.filter(
      (other) => !led.has(other) && other.partition === page.partition && URL.parse(other.url)?.origin === origin,
    )
  }

  /** For frames within pages, and for windows that no page shows yet. */
  async #decideOther(request: PausedRequest): Promise<RequestAnswer | undefined> {
    const { isDocument, frameId, url } = request
    if (!isDocument || this.#byTarget.has(frameId)) return undefined
    const page = this.ofFrame(frameId)
    const frame = page?.frame?.tree.get(frameId)
    const doing = frame ? page?.lastAct.doing : this.popups.doingOf(frameId)
    const from = page?.lastAct.askerOf(request, frame?.url ?? "") ?? ""
    // What only loads in a frame is the page's own, but whoever acted there answers for a form that is sent.
    const isForm = request.method === "POST" || page?.openings.formUrl === url
    const isOwn = frame !== undefined && !isForm
    const isAgreed = isOwn || (await this.askGuards(doing, url, from))
    const mayGo = isAgreed && (!page || !frame || (await mayLoseText(page, frame, doing, request)))
    return mayGo ? undefined : { _tag: "Deny" }
  }

  async #watch(devtools: DevTools): Promise<FrameSurroundings> {
    // A browser session of its own: what others watch there doesn't touch what is watched here.
    // No page opens in this Chromium without it, so it has all the time that it needs.
    const { sessionId } = await devtools.browser.send("Target.attachToBrowserTarget", undefined, { timeout: 0 })
    const browser = devtools.session(sessionId)
    const targets = new PageTargets(devtools, browser)
    const workers = new WorkerRequests(devtools, () => this.all, this.rules, this.interception)
    targets.watchWorker = (worker, info) => workers.watchFirst(worker, info)
    targets.prepareWorker = (worker, { targetId, url }) =>
      Promise.all([this.prepareWorker?.(worker, url), unlessGone(workers.watch(targetId, url))])
    targets.on("popup", (target) => {
      this.popups.expect(target, () => this.all.flatMap(({ frames }) => frames))
      const openedIn = this.#byTarget.get(target.openerId)?.frame?.tree.get(target.openerFrameId)
      if (target.canAccessOpener) this.#groups.join(target, openedIn?.url)
    })
    targets.on("crashed", (targetId) => {
      const page = this.#byTarget.get(targetId)
      if (page) this.#hangs.forget(page)
      page?.crashed()
    })
    targets.on("destroyed", (targetId) => {
      this.#byTarget.delete(targetId)
      this.popups.drop(targetId)
      this.#groups.drop(targetId)
    })
    await this.interception.watch(browser, [this.localFiles.pattern, ...this.extensionPages.patterns])
    return {
      devtools,
      whenFirstLoaded: () => this.#windows.whenFirstLoaded(),
      targets,
      blanks: this.blanks,
      scripts: this.scripts,
      prepareTarget: (session, partition, isTop, isAtSite) => {
        if (isTop) this.preparePartition?.(partition, session).catch(() => {})
        this.prepareTarget?.(session, partition, isTop, isAtSite)
      },
      partitionOf: (targetId) => this.#byTarget.get(targetId)?.partition,
    }
  }

  /** A window that a page opened lives in its opener's document. */
  #adopt(opener: NativePage, frame: ControlledFrame): NativePage {
    const view = this.#windows.createView()
    const popup = new NativePage(this, view, opener.partition, async () => this.#register(frame, popup), true)
    view.setHost(frame.host)
    this.#windows.all.find(({ host }) => host === frame.host)?.addCard(view)
    return this.#hear(popup)
  }

  /** Control is down somewhere, and the next turn of the wheel over a page zooms it. */
  #awaitZoom(): void {
    for (const { frame, isShown } of this.all)
      if (frame && isShown) for (const inner of frame.tree.all) frame.tree.send(inner, "control")
  }

  #hear(page: NativePage): NativePage {
    page.on("message", (message) => hearPage(page, message, this.#windows.shortcuts))
    watchNavigations(page)
    return page
  }

  async #register(frame: ControlledFrame, page: NativePage): Promise<ControlledFrame> {
    this.#byFrame.set(frame.name, page)
    this.#byTarget.set(frame.targetId, page)
    void frame.session.closed.then(() => {
      this.#byFrame.delete(frame.name)
      this.#hangs.forget(page)
    })
    frame.tree.on("navigated", ({ frame: inner }) => {
      // Once the page's history has it.
      if (inner === frame.tree.main) queueMicrotask(() => this.#cover(page, frame))
      if (isPdf(inner)) followPdfLinks(inner)
    })
    this.requests.watch(page, frame)
    this.#groups.enter(frame)
    this.emit("framed", { page, frame })
    // Its first request is held against them too, and its first document begins at its size.
    await unlessGone(
      Promise.all([
        this.rules.watch(page, frame),
        this.preparePartition?.(page.partition, frame.session),
        page.isPopup || frame.call("lay", { view: page.view.id }),
      ]),
    )
    return frame
  }

  #cover(page: NativePage, frame: ControlledFrame): void {
    const { url: loaded } = frame.tree.main
    const url = this.toShown(loaded)
    page.cover = undefined
    if (this.extensionPages.isStandIn(loaded)) {
      frame.tell("cover", {
        view: page.view.id,
        url,
        features: this.extensionPages.featuresFor(page, url),
        entries: page.navigation.history.all.entries.length,
      })
      void this.#followCover(page, frame)
    } else if (this.#covered.has(frame)) frame.tell("uncover")
    this.#covered[this.extensionPages.isStandIn(loaded) ? "add" : "delete"](frame)
  }

  async #followCover(page: NativePage, frame: ControlledFrame): Promise<void> {
    const { document } = frame.tree.main
    const isCovered = () => frame.tree.main.document === document && page.frame === frame && !frame.isGone
    const cover = await unlessGone(openCover(this.devtools, frame, isCovered))
    if (!isCovered()) return void cover?.main.session.detach()
    page.cover = cover
    // It may crash, and load again.
    await cover?.main.session.closed
    if (isCovered()) void this.#followCover(page, frame)
  }

  #listen(host: HostDocument): void {
    if (this.#hosts.has(host)) return
    this.#hosts.add(host)
    const on = <Name extends keyof FrameEvents>(
      name: Name,
      run: (page: NativePage, payload: FrameEvents[Name]) => void,
    ) =>
      host.on(name, (payload) => {
        const page = this.#byFrame.get(payload.frame)
        if (page) run(page, payload)
      })
    on(
      "pages.aborted",
      (page, load) =>
        load.url === DENIED_URL || page.aborted(this.rules.explain(page, this.explainFailure(page, load))),
    )
    host.on("window.online", () => {
      for (const { frame, navigation } of this.all) if (frame?.host === host) void navigation.retry()
    })
    host.on("files.dragged", (drag) => this.#fileDrags.follow(this.#byFrame.get(drag.frame ?? ""), drag))
    on("pages.audio", (page, { audible }) => page.audioChanged(audible))
    on("pages.buried", (page) => page.frames.forEach((frame) => page.frame?.tree.send(frame, "buried")))
    on("pages.pinched", (page, pinch) => void page.magnifier.change(pinch.factor, pinch))
    on("pages.suggestion", (page, { row }) => page.suggestions.pick(row))
    on("pages.menu", (page) => page.menus.due())
    on("pages.close", (page) => void page.unloaded())
    on("pages.dismissed", (page) => page.close())
    on("pages.window", (page, opened) => void this.popups.open(page, opened))
    on("pages.dialogOpened", ({ frame, dialogs }, dialog) => {
      if (frame) dialogs.open(frame, { ...dialog, url: this.toShown(dialog.url) })
    })
    on("pages.dialogSeen", (page, { id }) => void this.#showDialog(page, id))
  }

  async #showDialog(page: NativePage, id: number): Promise<void> {
    const handler = page.isShown ? this.dialogHandler : undefined
    const returnFocus = page.keepFocus()
    const ask = async (dialog: PageDialog, signal: AbortSignal) => {
      const answer = (await page.inSight(signal)) ? await handler?.(page, dialog, signal) : undefined
      if (!signal.aborted) page.lastAct.byUser()
      return answer
    }
    await page.dialogs.show(id, handler && ask)
    returnFocus()
  }
}
