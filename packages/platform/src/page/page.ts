import { setTimeout } from "node:timers/promises"
import type { PageHandlers, PageHistory } from "@ferrune/engine"
import { DevToolsError } from "../devtools.ts"
import { Emitter } from "../emitter.ts"
import type { HostDocument } from "../host/host-document.ts"
import { DocumentGaps } from "../keyboard/document-gaps.ts"
import { KeyOffers } from "../keyboard/key-offers.ts"
import { keyboardOf } from "../keyboard/keyboard.ts"
import { noteClick, watchKeyboard } from "../keyboard/page-keyboard.ts"
import type { AbortedLoad } from "../shared/host-events.ts"
import { unlessGone } from "../unless-gone.ts"
import type { NativeView } from "../window/view.ts"
import { CollapsedFrames } from "./frames/collapsed-frames.ts"
import type { ControlledFrame } from "./frames/controlled-frame.ts"
import { tellStanding } from "./frames/document-standing.ts"
import { noteLeft, returnLate } from "./frames/focused-frames.ts"
import type { FrameTree, PageFrame, PageMessage } from "./frames/frame-tree.ts"
import { endDialogsOfRemoved } from "./frames/lasting-dialogs.ts"
import { followSteps } from "./navigation/cover-places.ts"
import type { PausedRequest, RequestAnswer } from "./navigation/interception.ts"
import { LeaveQuestion } from "./navigation/leave-question.ts"
import { decideNavigation, guardNavigations, mayLoseText } from "./navigation/navigation-guard.ts"
import { PageNavigation } from "./navigation/page-navigation.ts"
import { siteNameOf } from "./navigation/site-name.ts"
import type { NativePageEvent } from "./page-event.ts"
import type { Pages } from "./pages.ts"
import { Magnifier } from "./pictures/magnifier.ts"
import { LastAct } from "./running/last-act.ts"
import { PageActivity } from "./running/page-activity.ts"
import { runIsolated } from "./scripts/frame-scripts.ts"
import { DRIVER_WORLD } from "./scripts/page-scripts.ts"
import { Suggestions } from "./text/suggestions.ts"
import { ContextMenus } from "./windows/context-menus.ts"
import { Dialogs } from "./windows/dialogs.ts"
import { QuestionRow } from "./windows/question-row.ts"
import { WindowOpenings } from "./windows/window-openings.ts"

interface NativePageEvents {
  readonly event: NativePageEvent
  /** What our scripts in the page say. */
  readonly message: PageMessage
  /** The user turned the wheel with Control. How far that zooms is the application's to say. */
  readonly wheelZoom: "In" | "Out"
  readonly zoomed: { readonly from: number; readonly to: number }
}

/** Makes or finds a prepared, blank frame for a page in this window. `needed` aborts when the page closes. */
type FrameSource = (host: HostDocument, needed: AbortSignal) => Promise<ControlledFrame>

const LOAD_ENDS = new Set<NativePageEvent["_tag"]>(["StoppedLoading", "RendererGone", "Destroyed"])

/** It may fail while no caller waits for it. */
const withoutWarning = <Value>(deferred: PromiseWithResolvers<Value>): PromiseWithResolvers<Value> => {
  deferred.promise.catch(() => {})
  return deferred
}

const SIGHT_CHECK_MS = 200
const LEFT_WITHIN_MS = 500
/** A page that came back and was lost again before that may be what ends Chromium. */
const TRUSTED_AFTER_MS = 30_000
/** How often such a page comes back all the same. */
const RETURNS = 2

/**
 * A web page. It outlives the frame that shows it: when Chromium ends, or the page's view moves to another window, the page
 * stays and gets a new one. What can be read is mirrored here and answers at once.
 */
export class NativePage extends Emitter<NativePageEvents> {
  /** Where the page belongs. */
  readonly pages: Pages
  readonly view: NativeView
  readonly partition: string
  readonly openings = new WindowOpenings()
  readonly dialogs = new Dialogs()
  readonly turnedAway = new QuestionRow(() => tellStanding(this, this.frames))
  readonly activity = new PageActivity()
  readonly gaps = new DocumentGaps((frame) => frame === this.#focused)
  readonly offers = new KeyOffers()
  readonly magnifier = new Magnifier(this)
  readonly menus = new ContextMenus(this)
  readonly suggestions = new Suggestions(this)
  /** When the user last did something in the page. */
  actedAt = Number.NEGATIVE_INFINITY
  isDestroyed = false
  /** Its window closes, and it with that. */
  isLeft = false
  isAudible = false
  isMuted = false
  zoom = 1
  readonly navigation = new PageNavigation(this)
  readonly lastAct = new LastAct(this)
  readonly leaving = new LeaveQuestion(
    (isClosing, isByPage) => this.#mayLeave(isClosing, isByPage),
    () => this.#cover,
  )
  /** The number that extensions know it by: that of its tab, which may have had other pages before. */
  tabId: number
  readonly #source: FrameSource
  /** Another page opened it: it lies in a card of its own, not where its view says. */
  readonly isPopup: boolean
  /** Those that it opened, in which the user may be signing in or paying. */
  readonly popups = new Set<NativePage>()
  #host = withoutWarning(Promise.withResolvers<HostDocument>())
  #handlers: PageHandlers = {}
  #isThrottled = true
  #sight: Promise<void> | undefined
  /** The frame that holds the pointer. */
  #capturing: PageFrame | undefined
  #focused: PageFrame | undefined
  /** Chromium doesn't always give the keyboard to the document that comes next. */
  #hasCrashed = false
  #isHosted = false
  #isLost = false
  /** When the page last came back by itself after Chromium ended. */
  #returnedAt = Number.NEGATIVE_INFINITY
  #returns = 0
  #isReturning = false
  #opening: Promise<ControlledFrame> | undefined
  /** Of the frame that was asked for last. */
  #needed: AbortController | undefined
  #frame: ControlledFrame | undefined
  #collapsedFrames: CollapsedFrames | undefined
  #cover: FrameTree | undefined

  constructor(pages: Pages, view: NativeView, partition: string, source: FrameSource, isPopup = false) {
    super()
    this.isPopup = isPopup
    this.pages = pages
    this.view = view
    this.tabId = view.id
    this.partition = partition
    this.#source = source
    view.on("hosted", (host) => this.#enter(host))
    // A page that was once given a transparent ground keeps it, and is black in every picture.
    view.on("cleared", (isClear) => view.setVeiled(isClear))
    view.on("lost", () => this.#lose())
    view.on("pressed", () => {
      this.clicked()
      this.focus()
    })
    view.on("placed", () => {
      if (this.#isLost && !this.#isReturning && !this.#opening) void this.navigation.reload()
    })
    view.on("destroyed", () => this.#destroy())
  }

  /** No interface document has it either. */
  get id(): number {
    return this.view.id
  }

  get frame(): ControlledFrame | undefined {
    return this.#frame
  }

  get handlers(): PageHandlers {
    return this.#handlers
  }

  set handlers(handlers: PageHandlers) {
    this.#handlers = handlers
    this.guard()
  }

  get url(): string {
    return this.isDestroyed ? "" : this.navigation.url
  }

  /** Where the page is, whatever it is on its way to. Who asks what may be done there goes by this. */
  get here(): string {
    return this.isDestroyed ? "" : this.navigation.present || this.url
  }

  /** What it shows, the page that opened it can have written. */
  get isOpeners(): boolean {
    return !this.isDestroyed && this.navigation.present === "" && this.pages.popups.openerOf(this) !== undefined
  }

  get title(): string {
    return this.isDestroyed ? "" : this.navigation.title
  }

  get isLoading(): boolean {
    return this.navigation.isLoading
  }

  get history(): PageHistory {
    return this.isDestroyed ? { entries: [], index: 0 } : this.navigation.history.all
  }

  /** Whether the user can see the page. */
  get isShown(): boolean {
    return this.isPopup || (this.view.isVisible && this.view.window !== undefined)
  }

  /** Driven pages are drawn too, beneath others. A popup is there whenever its opener is. */
  get isInSight(): boolean {
    const opener = this.isPopup ? this.pages.all.find(({ popups }) => popups.has(this)) : undefined
    return opener?.isInSight ?? (this.isShown && !this.view.isBuried)
  }

  /** Its documents then go on as if they were shown, wherever the page lies. */
  get isDriven(): boolean {
    return this.dialogs.hasDriver || !this.#isThrottled
  }

  async #untilInSight(isWanted = () => true): Promise<void> {
    while (isWanted() && !this.isInSight && !this.isDestroyed) await setTimeout(SIGHT_CHECK_MS)
  }

  /** One wait for all that the page has to lay over its window. */
  whenInSight(): Promise<void> {
    this.#sight ??= this.#untilInSight().finally(() => {
      this.#sight = undefined
    })
    return this.#sight
  }

  /**
   * Driven pages lie beneath others: what they ask waits until the user turns to them. False when the page is no longer
   * driven, or the signal ends the wait.
   */
  async inSight(signal: AbortSignal): Promise<boolean> {
    if (!this.dialogs.hasDriver) return true
    await this.#untilInSight(() => this.dialogs.hasDriver && !signal.aborted)
    return this.isInSight && !signal.aborted
  }

  /** Whether putting the page to sleep would interrupt something or lose what was typed. */
  get isInUse(): boolean {
    return !this.isDestroyed && (this.isAudible || this.activity.isBusy || this.popups.size > 0)
  }

  /** Whether loading it anew would lose a text, a chosen file or a call. A video just plays again. */
  get holdsWork(): boolean {
    return this.activity.holdsWork || this.popups.values().some((popup) => popup.holdsWork)
  }

  /** In the page, or in a popup that ends with it. */
  get hasUsersText(): boolean {
    return this.activity.hasUsersText || this.popups.values().some((popup) => popup.hasUsersText)
  }

  get frames(): ReadonlyArray<PageFrame> {
    return this.#frame?.tree.all ?? []
  }

  /** The documents that the user sees: the page's own, or those of an extension's page that lies above them. */
  get shown(): FrameTree | undefined {
    return this.#cover ?? this.#frame?.tree
  }

  get cover(): FrameTree | undefined {
    return this.#cover
  }

  /** Follows what lies above the page's own documents from now on, or nothing. */
  set cover(cover: FrameTree | undefined) {
    this.#cover = cover
    if (cover === undefined) return
    this.activity.watchCover(cover)
    followSteps(this, cover)
    cover.on("message", (message) => this.#cover === cover && this.emit("message", message))
  }

  /** Resolves when the load has settled, finished or failed. */
  async load(url: string, isUsers?: boolean): Promise<void> {
    this.lastAct.byUser()
    if (!this.isDestroyed && !this.pages.popups.handOver(this, url)) await this.navigation.load(url, isUsers)
  }

  /** Settles when it has loaded something, or is gone. */
  whenLoaded(): Promise<void> {
    return this.whenTold(({ _tag }) => LOAD_ENDS.has(_tag))
  }

  whenTold(isMeant: (event: NativePageEvent) => boolean): Promise<void> {
    return new Promise((resolve) => {
      const stop = this.on("event", (event) => {
        if (!isMeant(event)) return
        stop()
        resolve()
      })
    })
  }

  /** A link that a menu was opened on is that frame's. */
  openLink(url: string): void {
    void this.pages.popups.openLink(this, this.menus.last?.frame ?? this.#frame?.tree.main, url)
  }

  restore(history: PageHistory): void {
    this.lastAct.byUser()
    if (!this.isDestroyed) void this.navigation.restore(history)
  }

  step(delta: -1 | 1, isUsers?: boolean): void {
    this.lastAct.byUser()
    if (!this.isDestroyed) void this.navigation.step(delta, isUsers)
  }

  /** Of its own accord, also where Chromium holds nothing to go to. */
  async leadItself(delta: number): Promise<void> {
    const main = this.#frame?.tree.main
    if (main && (await mayLoseText(this, main, this.lastAct.doing))) await this.navigation.step(delta, false)
  }

  reload(ignoringCache = false): void {
    this.lastAct.byUser()
    if (!this.isDestroyed) void this.navigation.reload(ignoringCache)
  }

  forgetHistory(): void {
    this.navigation.forget()
  }

  setMuted(muted: boolean): void {
    this.isMuted = muted
    this.#frame?.tell("mute", { muted })
  }

  /** A page that isn't slowed down keeps its full pace while it is hidden. */
  setThrottled(throttled: boolean): void {
    this.#isThrottled = throttled
    if (this.#frame) this.#keepPace(this.#frame)
    tellStanding(this, this.frames)
  }

  setZoom(factor: number): void {
    const from = this.zoom
    this.zoom = factor
    if (from !== factor) this.emit("zoomed", { from, to: factor })
    this.#frame?.tell("zoom", { factor })
  }

  /** On paper comes what the user sees. */
  print(): void {
    if (this.#cover) void unlessGone(runIsolated(this.#cover.main, DRIVER_WORLD, "void setTimeout(() => print())"))
    else this.#frame?.tell("print")
  }

  focus(): void {
    if (this.#frame) this.#frame.focus()
    else this.view.focus()
    void watchKeyboard(this)
  }

  /** The user pressed a mouse button in the page. */
  clicked(): void {
    noteClick(this)
    if (this.#frame) keyboardOf(this.#frame.host).clicked()
    this.tell({ _tag: "MouseDown" })
  }

  /** With `askFirst` the page may object, and its owner then decides. */
  close(askFirst = false): void {
    if (askFirst && this.#frame && !this.#frame.session.isCrashed) void this.#unload(this.#frame)
    else this.view.destroy()
  }

  /** The page ended its own document: on `close`, or by its own script. */
  async unloaded(): Promise<void> {
    if (this.isLeft) return
    if (await this.leaving.mayGoOn(true)) this.view.destroy()
  }

  /** Its owner decides where it goes, or whoever answers for a program. */
  guard(): void {
    const isGuarded = this.#handlers.navigate !== undefined || this.lastAct.isGuarded
    if (this.#frame) guardNavigations(this.#frame.session, isGuarded)
  }

  /** For the interception of document requests. */
  async decide(request: PausedRequest): Promise<RequestAnswer | undefined> {
    if (request.isDocument) this.gaps.keepsDocument()
    return !request.isDocument || (await decideNavigation(this, request)) ? undefined : { _tag: "Deny" }
  }

  /** For the registry of pages: what the host document says of this page's frame. */
  aborted(load: AbortedLoad): void {
    if (load.isMainFrame) this.gaps.keepsDocument()
    this.#collapsedFrames?.aborted(load)
    this.navigation.abort(load)
  }

  audioChanged(audible: boolean): void {
    this.isAudible = audible
    this.tell({ _tag: "AudioChanged", audible })
  }

  /** The document that had the keyboard is gone, with whatever it hasn't told. */
  #toldAll(): void {
    const keyboard = this.#frame && keyboardOf(this.#frame.host)
    if (keyboard?.holder.page === this) keyboard.toldAll()
  }

  crashed(): void {
    this.#toldAll()
    this.#hasCrashed = true
    this.navigation.halt()
    // Chromium lets no page lead to the next one before its dialog is answered.
    if (this.dialogs.drop()) this.#dropFrame()
    this.gaps.closeAll()
    this.view.setFocused(false)
    this.tell({ _tag: "RendererGone", crashed: true })
  }

  /** Loads the page anew, in a new frame. A popup has only the one that it was opened in. */
  renew(): void {
    if (this.isPopup) return
    this.#dropFrame()
    void this.navigation.reload()
  }

  /** The keyboard came to one of the page's frames, or left it for another or for good. */
  setFocus(frame: PageFrame, isFocused: boolean): void {
    if (!isFocused && this.#frame) void noteLeft(this.#frame.tree, frame)
    if (!isFocused && frame !== this.#focused) return
    const hadFocus = this.view.isFocused
    if (isFocused && this.#frame) keyboardOf(this.#frame.host).holder.cameTo(this)
    this.#focused = isFocused ? frame : undefined
    this.view.setFocused(isFocused)
    if (isFocused && !hadFocus) this.tell({ _tag: "Focused" })
    if (!isFocused) void watchKeyboard(this)
  }

  /** For what halts the page, which then can't tell in time that the keyboard leaves it. Gives what brings that back. */
  keepFocus(): () => void {
    const [frame, around] = [this.#focused, this.#frame]
    return () => frame && around && returnLate(around.tree, frame)
  }

  capturePointer(frame: PageFrame | undefined): void {
    this.#capturing = frame
    this.hint(frame, "has your pointer. Press Esc to get it back.")
  }

  /** Tells the user what the frame's site has taken; without a frame, that it is given back. */
  hint(frame: PageFrame | undefined, text: string): void {
    const site = frame && siteNameOf(frame.url.startsWith("http") ? frame.url : this.url)
    if (site) this.#frame?.host.tell("hints.show", { site, text })
    else this.#frame?.host.tell("hints.hide")
  }

  /** False when no frame holds the pointer. */
  freePointer(): boolean {
    const frame = this.#capturing
    if (frame) this.#frame?.tree.send(frame, "freePointer")
    return frame !== undefined
  }

  tell(event: NativePageEvent): void {
    if (!this.isDestroyed) this.emit("event", event)
  }

  #keepPace({ session }: ControlledFrame): void {
    void unlessGone(session.send("Emulation.setFocusEmulationEnabled", { enabled: !this.#isThrottled }))
  }

  /**
   * A popup has no handler to ask, and could otherwise never go on. Closing a driven page is up to its user alone, unless it
   * closes itself: then it brings nobody before a question, and loses only what a program did there.
   */
  #mayLeave(isClosing: boolean, isByPage: boolean): boolean | Promise<boolean> {
    const { isTouched, isPrograms } = this.activity
    if (isPrograms) return true
    if (isClosing && isByPage && this.dialogs.hasDriver && !(isTouched && this.isInSight)) return !isTouched
    const askUser = (signal?: AbortSignal) => this.handlers.beforeUnload?.(signal) ?? this.isPopup
    if (isClosing || !this.dialogs.hasDriver) return askUser()
    return this.dialogs.mayLeave(async (signal) => ((await this.inSight(signal)) ? askUser(signal) : undefined))
  }

  /** Its window closes. Many pages send what was typed last only when they are left, and the user has been asked. */
  async leave(): Promise<void> {
    this.isLeft = true
    const { frame } = this
    if (frame) this.dialogs.leaveBehind(frame.session)
    if (frame && this.navigation.hasDocument && !frame.session.isCrashed)
      await unlessGone(frame.session.send("Page.close", undefined, { timeout: LEFT_WITHIN_MS }))
  }

  async #unload({ session }: ControlledFrame): Promise<void> {
    if (await this.leaving.mayDepart({})) await unlessGone(session.send("Page.close"))
  }

  /** The view has a document to be shown in: the first one, another window's, or a new one after Chromium ended. */
  #enter(host: HostDocument): void {
    const hasMoved = this.#isHosted
    if (hasMoved) this.#leaveFrame()
    this.isLeft = false
    this.#isHosted = true
    this.#host.resolve(host)
    if (this.#isLost && !this.#isReturning && !this.#opening) return
    if ((hasMoved || this.#isReturning) && this.url !== "") void this.navigation.reload()
    else void unlessGone(this.opened())
  }

  /**
   * Chromium ended. What the user was looking at comes back by itself, unless it may be what ended Chromium; every other
   * page loads again when it is next shown.
   */
  #lose(): void {
    const now = performance.now()
    if (now - this.#returnedAt > TRUSTED_AFTER_MS) this.#returns = 0
    this.#isReturning = this.isShown && this.#returns < RETURNS
    if (this.#isReturning) {
      this.#returnedAt = now
      this.#returns++
    }
    this.#leaveFrame()
    this.#isLost = true
    this.crashed()
  }

  #destroy(): void {
    const cause = new DevToolsError("page", "Closed", "The page is closed")
    this.#leaveFrame()
    this.#host.reject(cause)
    this.#needed?.abort(cause)
    this.tell({ _tag: "Destroyed" })
    this.isDestroyed = true
    this.clear()
  }

  /** The next load makes a new one. */
  #dropFrame(): void {
    if (this.#frame) this.#opening = undefined
    this.#frame?.tell("remove")
    this.#frame = undefined
    this.#cover = undefined
    this.navigation.leave()
  }

  #leaveFrame(): void {
    this.#dropFrame()
    if (!this.#isHosted) return
    this.#isHosted = false
    this.#opening = undefined
    this.#host = withoutWarning(Promise.withResolvers())
  }

  /** The page's frame, which is made when there is none. */
  opened(): Promise<ControlledFrame> {
    if (this.#opening) return this.#opening
    const needed = new AbortController()
    this.#needed = needed
    const opening: Promise<ControlledFrame> = this.#host.promise.then(async (host) => {
      const frame = await this.#source(host, needed.signal)
      if (this.#opening === opening) return this.#show(frame)
      frame.tell("remove")
      return this.opened()
    })
    this.#opening = opening
    opening.catch(() => {
      if (this.#opening !== opening) return
      this.#opening = undefined
      this.crashed()
    })
    return opening
  }

  #show(frame: ControlledFrame): ControlledFrame {
    this.#frame = frame
    this.#isLost = false
    this.navigation.enter(frame)
    frame.tree.on("message", (message) => this.emit("message", message))
    frame.tree.on("removed", (inner) => this.setFocus(inner, false))
    endDialogsOfRemoved(frame, this.dialogs)
    if (!this.isPopup) frame.tell("show", { view: this.view.id })
    frame.tree.on("navigated", ({ frame: shown }) => {
      if (shown !== frame.tree.main) return
      this.#toldAll()
      if (this.#hasCrashed) void watchKeyboard(this)
      this.#hasCrashed = false
    })
    this.#collapsedFrames = new CollapsedFrames(frame.tree)
    this.gaps.watch(frame)
    this.offers.watch(frame.tree)
    this.openings.watch(frame.tree)
    this.activity.watch(frame.tree)
    this.suggestions.watch(frame.tree)
    this.leaving.watch(this.pages.devtools, frame)
    this.guard()
    if (!this.#isThrottled) this.#keepPace(frame)
    tellStanding(this, [])
    if (this.isMuted) frame.tell("mute", { muted: true })
    if (this.zoom !== 1) frame.tell("zoom", { factor: this.zoom })
    return frame
  }
}
