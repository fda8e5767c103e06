import type { Bounds } from "@ferrune/engine"
import { FRAME } from "../chromium/window-target.ts"
import { Emitter } from "../emitter.ts"
import type { HostDocument } from "../host/host-document.ts"
import type { DisplayState, WindowReading } from "../shared/host-events.ts"
import { unlessGone } from "../unless-gone.ts"
import type { Guest } from "./foreign-documents.ts"
import { answerLeaving } from "./leaving.ts"
import { showProgress } from "./taskbar.ts"
import type { NativeView } from "./view.ts"
import { hasReloaded, WindowFrame } from "./window-frame.ts"
import type { Windows } from "./windows.ts"

export interface NativeWindowOptions {
  /** Of the content, without the edge that Chromium draws. */
  readonly width: number
  readonly height: number
  readonly title?: string | undefined
  readonly minimumWidth?: number
  readonly minimumHeight?: number
  readonly fullScreenable?: boolean
  /** Puts the window on the screen as soon as it can be, in the colour of its theme, though nothing is in it yet. */
  readonly appearsEmpty?: boolean
}

interface NativeWindowEvents {
  /** The window's document is open, for the first time or again. */
  readonly opened: HostDocument
  readonly resized: undefined
  readonly focused: undefined
  readonly blurred: undefined
  readonly maximized: undefined
  readonly minimized: undefined
  /** Out of sight, though it wasn't minimised. */
  readonly hidden: undefined
  readonly enteredFullScreen: undefined
  readonly leftFullScreen: undefined
  /** Always the last one. */
  readonly closed: undefined
}

/** Focus that goes from one view to another leaves the first before it reaches the second. */
const FOCUS_SETTLES_MS = 50
const ASIDE = 28
const HIDING_SETTLES_MS = 250
/** Chromium maximises a new window while the one that changed last is maximised, and the desktop does so a moment later. */
const MAXIMIZED_WITHIN_MS = 1_000
/** The window manager may refuse. */
const ARRIVES_WITHIN_MS = 2_000

/** A window that is hidden until it is shown, and that outlives the Chromium which draws it. */
export class NativeWindow extends Emitter<NativeWindowEvents> {
  isDestroyed = false
  isVisible = false
  hasFocus = false
  focusedAt = Number.NEGATIVE_INFINITY
  /** It was given the keyboard, and doesn't have it yet. */
  isArriving = false
  /** When the document that is there, or on its way, was asked for. */
  openingSince = Number.POSITIVE_INFINITY
  /** The extension's page in which the next menu was asked for. */
  menuGuest: Guest | undefined
  readonly #windows: Windows
  readonly #options: NativeWindowOptions
  readonly #guards: Array<() => boolean> = []
  readonly #beforeClose: Array<() => void> = []
  #views: ReadonlyArray<NativeView> = []
  #frame: WindowFrame | undefined
  #bounds: Bounds | undefined
  /** Where the window lies when it is neither maximised nor full screen. */
  #restored: Bounds | undefined
  #edge = FRAME
  #state: DisplayState = "normal"
  #isKeptHidden: boolean
  /** Whatever maximises it before then isn't its user's wish. */
  #isNewUntil = Number.POSITIVE_INFINITY
  /** What still says "minimized" was read before the window was shown. */
  #isAppearing = false
  #isDocumentFocused = false
  /** It gets the keyboard once its document is open. */
  #awaitsKeyboard = false
  readonly #cards = new Set<NativeView>()
  #focusTimer: NodeJS.Timeout | undefined
  #isClosing = false
  #mayGo = false
  #isOutOfSight = false
  #reasonsToDraw = 0

  constructor(windows: Windows, options: NativeWindowOptions) {
    super()
    this.#windows = windows
    this.#options = options
    this.#isKeptHidden = !options.appearsEmpty
  }

  /** The document in which the window's views lie; none while it opens. */
  get host(): HostDocument | undefined {
    return this.#frame?.host
  }

  /** What Chromium calls the window. */
  get chromiumId(): number | undefined {
    return this.#frame?.windowId
  }

  /** Bottom to top. */
  get views(): ReadonlyArray<NativeView> {
    return this.#views
  }

  /** Where the content lies on the screen. */
  get contentBounds(): Bounds {
    return this.#bounds ?? { x: 0, y: 0, width: this.#options.width, height: this.#options.height }
  }

  get isMinimized(): boolean {
    return this.isVisible && this.#state === "minimized"
  }

  /** Chromium draws it by itself. */
  get isOnScreen(): boolean {
    return this.isVisible && !this.isMinimized
  }

  get isMaximized(): boolean {
    return this.#state === "maximized"
  }

  get isFullScreen(): boolean {
    return this.#state === "fullscreen"
  }

  /** Never smaller than the window may be. */
  setContentBounds({ x, y, width, height }: Bounds): void {
    const { minimumWidth = 0, minimumHeight = 0 } = this.#options
    const bounds = { x, y, width: Math.max(width, minimumWidth), height: Math.max(height, minimumHeight) }
    this.#takeBounds(bounds)
    this.#restored = bounds
    // Chromium shows a window that it moves.
    if (this.#isKeptHidden) return
    if (this.#state === "maximized" || this.#state === "fullscreen") this.#frame?.setState("normal")
    this.#frame?.setBounds(bounds, this.#state === "normal" ? this.#edge : FRAME)
  }

  /** Whether the user would see at least half of it there, on whichever screen. */
  async isSeenAt({ x, y, width, height }: Bounds): Promise<boolean> {
    const found = await this.host?.session.send("Emulation.getScreenInfos")
    const within = (start: number, length: number, from: number, size: number) =>
      Math.max(0, Math.min(start + length, from + size) - Math.max(start, from))
    const parts = (found?.screenInfos ?? []).map(
      (one) => within(x, width, one.left, one.width) * within(y, height, one.top, one.height),
    )
    return parts.reduce((sum, part) => sum + part, 0) >= (width * height) / 2
  }

  /** Puts the view at that place counted from the bottom, or on top; a view already in the window moves there. */
  addView(view: NativeView, index?: number): void {
    const others = this.#views.filter((other) => other !== view)
    const at = Math.min(index ?? others.length, others.length)
    if (this.#views[at] === view) return
    if (view.window !== this) view.window?.removeView(view)
    this.#views = others.toSpliced(at, 0, view)
    this.#stack()
    if (this.host) view.setHost(this.host)
  }

  /** A view that places itself, outside the stack. While it has the keyboard, the window has. */
  addCard(view: NativeView): void {
    this.#cards.add(view)
    view.on("focus", () => this.checkFocus())
    view.on("destroyed", () => this.#cards.delete(view) && this.checkFocus())
  }

  removeView(view: NativeView): void {
    if (view.window !== this) return
    this.#views = this.#views.filter((other) => other !== view)
    view.setStacking(undefined, 0)
    this.#stack()
  }

  /** The window closes only when every guard agrees; the first that doesn't ends the asking. */
  guardClose(guard: () => boolean): void {
    this.#guards.push(guard)
  }

  /** Runs when a close goes on, while everything in the window can still be read. */
  beforeClose(listener: () => void): void {
    this.#beforeClose.push(listener)
  }

  show(): void {
    this.showInactive()
    this.focus()
  }

  showInactive(): void {
    if (this.isDestroyed || (this.isVisible && !this.isMinimized)) return
    this.isVisible = true
    this.#checkDrawing()
    this.checkFocus()
    const wasKeptHidden = this.#isKeptHidden
    if (!wasKeptHidden && this.#state !== "minimized") return
    this.#isAppearing = true
    this.#isKeptHidden = false
    this.#frame?.reveal()
    if (wasKeptHidden && this.#restored) this.#frame?.setBounds(this.#restored, FRAME)
    if (this.#state === "minimized") this.#state = "normal"
  }

  /** Asks Chromium itself: the window tells a moment later that it was minimised. */
  async bringBack(): Promise<void> {
    const state = this.#frame && (await unlessGone(this.#frame.readState()))
    if (state === "minimized") this.#enter(state)
    this.showInactive()
  }

  focus(): void {
    const frame = this.#frame
    this.isArriving = this.isVisible && !this.hasFocus
    if (frame) setTimeout(() => this.#arrive(), ARRIVES_WITHIN_MS).unref()
    this.#awaitsKeyboard = this.isVisible && frame === undefined
    const mayCome = [this.#windows.takeKeys(), this.#windows.chromium.whenUnlocked]
    if (this.isVisible && frame) void Promise.all(mayCome).then(() => frame.focus())
  }

  /** Has the window draw, also out of sight, until the answer is called. */
  keepDrawing(): () => void {
    const change = (by: 1 | -1) => {
      this.#reasonsToDraw += by
      this.#checkDrawing()
    }
    change(1)
    return () => change(-1)
  }

  keepNotice(text: string | null): void {
    this.host?.tell("hints.keep", { text })
  }

  minimize(): void {
    if (this.isFullScreen) return
    this.#isAppearing = false
    this.#frame?.setState("minimized")
  }

  setMaximized(maximized: boolean): void {
    this.#isNewUntil = 0
    if (!this.isFullScreen) this.#frame?.setState(maximized ? "maximized" : "normal")
  }

  setFullScreen(fullScreen: boolean): void {
    if (fullScreen === this.isFullScreen || (fullScreen && this.#options.fullScreenable === false)) return
    if (fullScreen) this.#frame?.setState("fullscreen")
    else this.#frame?.leaveFullScreen()
  }

  /** On the application's icon in the taskbar: a share from 0 to 1, busy without one, or none. */
  setProgress(progress: number | "Indeterminate" | null): void {
    if (!this.isDestroyed) showProgress(progress)
  }

  /** Asks to close, as the user's own wish to. */
  close(): void {
    if (this.isDestroyed || !this.#agreesToClose()) return
    if (this.#frame) void this.#leave(this.#frame)
    else this.#finish()
  }

  /** For `Windows`: opens the window's document, again after Chromium ended. One that was closing by then has ended with it. */
  async open(): Promise<void> {
    if (this.#isClosing) return this.#finish()
    const { chromium } = this.#windows
    if (!chromium.isRunning) return
    this.openingSince = performance.now()
    const { browser } = chromium.devtools
    try {
      await this.#draw()
    } catch (cause) {
      if (browser.isClosed || this.isDestroyed) return
      // Mostly the user closed it while it was still empty.
      console.warn("A window did not open", cause)
      this.#finish()
    }
  }

  async #draw(): Promise<void> {
    const { width, height, minimumWidth = 0, minimumHeight = 0, title, fullScreenable = true } = this.#options
    const { chromium, prepareDocument } = this.#windows
    const isHidden = this.#isKeptHidden
    const isPlaced = this.#restored !== undefined
    const frame = await WindowFrame.open(chromium, {
      place: this.#restored ?? { width, height },
      isHidden,
      prepare: prepareDocument,
    })
    if (this.isDestroyed) return frame.finish().then(() => frame.close())
    this.#frame = frame
    this.#takeBounds(frame.bounds)
    this.#restored = frame.bounds
    if (!isPlaced) this.#standAside(frame.bounds)
    const { host } = frame
    frame.on("reading", (reading) => this.#take(reading))
    host.on("window.ground", (color) => chromium.ground.keep(color))
    answerLeaving(host, () => {
      // While Chromium asks, the document can do nothing else: it goes when it is asked again.
      if (!this.#mayGo) this.close()
      return this.#mayGo
    })
    host.session.on("Inspector.targetCrashed", () => this.#recover(frame))
    void host.session.closed.then(() => this.#lose(frame))
    void host.session.send("Inspector.enable").catch(() => {})
    if (isHidden && !this.#isKeptHidden) frame.reveal()
    const isCut = !isPlaced && !isHidden && (frame.bounds.width < width || frame.bounds.height < height)
    // A small window that never fills the screen stays as small as it is.
    if (isCut && fullScreenable) this.#state = "maximized"
    this.#isNewUntil = frame.isFirst || this.#state === "maximized" ? 0 : performance.now() + MAXIMIZED_WITHIN_MS
    if (!isHidden && this.#state !== "normal") frame.setState(this.#state)
    host.session.on("Page.frameNavigated", ({ frame: { id } }) => id === host.targetId && this.#recover(frame))
    host.call("window.open", { width: minimumWidth, height: minimumHeight, title }).catch((cause: unknown) => {
      if (hasReloaded(cause)) this.#recover(frame)
      else if (!host.isClosed) console.error("A window's document did not answer", cause)
    })
    this.emit("opened", host)
    // What lies on top is seen first, and so it loads first.
    for (const view of this.#views.toReversed()) view.setHost(host)
    if (this.#awaitsKeyboard) this.focus()
  }

  /** Of two windows in the middle of the screen, one would hide the other. */
  #standAside(middle: Bounds): void {
    const others = this.#windows.all.filter((other) => other !== this).map(({ contentBounds }) => contentBounds)
    let bounds = middle
    while (others.some(({ x, y }) => x === bounds.x && y === bounds.y))
      bounds = { ...bounds, x: bounds.x + ASIDE, y: bounds.y + ASIDE }
    if (bounds !== middle) this.setContentBounds(bounds)
  }

  /** For views: a page took or lost the keyboard, which the window's own document can't see. */
  checkFocus(hasAsked = false): void {
    this.#focusTimer ??= setTimeout(() => {
      this.#focusTimer = undefined
      const hasFocus =
        this.isOnScreen && (this.#isDocumentFocused || [...this.#views, ...this.#cards].some((view) => view.isFocused))
      if (hasFocus === this.hasFocus || this.isDestroyed) return
      if (!hasFocus && !hasAsked && this.host && !this.host.isClosed) {
        // Its document isn't told when the keyboard goes from a page to an extension's popup or panel.
        const again = () => this.checkFocus(true)
        void this.host.call("window.checkFocus").then(again, again)
        return
      }
      this.hasFocus = hasFocus
      if (hasFocus) this.focusedAt = performance.now()
      if (hasFocus) this.#arrive()
      this.emit(hasFocus ? "focused" : "blurred", undefined)
    }, FOCUS_SETTLES_MS)
  }

  #arrive(): void {
    this.isArriving = false
  }

  #agreesToClose(): boolean {
    if (this.#isClosing) return true
    if (!this.#windows.isQuitting && !this.#guards.every((guard) => guard())) return false
    this.#beginClosing()
    return true
  }

  async #leave(frame: WindowFrame): Promise<void> {
    await this.#windows.whenDispensable(this)
    await this.#windows.leavePages?.(frame.host)
    await frame.finish()
    this.#mayGo = true
    frame.close()
  }

  #beginClosing(): void {
    if (this.#isClosing) return
    this.#isClosing = true
    for (const listener of this.#beforeClose) listener()
  }

  #take(reading: WindowReading): void {
    const { x, y, width, height, frame, state, isHidden, isFocused } = reading
    if (state === "maximized" && performance.now() < this.#isNewUntil) {
      this.#frame?.unmaximize(this.#restored ?? this.#frame.bounds)
      return
    }
    if (state !== "minimized") this.#takeBounds({ x, y, width, height })
    if (state === "normal") {
      // A window that has just left full screen gets its edge back a moment later.
      if (frame > 0) this.#edge = frame
      this.#restored = this.#bounds
    }
    this.#enter(state)
    this.#checkDrawing()
    this.#hide(isHidden)
    this.#isDocumentFocused = isFocused
    this.checkFocus()
  }

  #takeBounds(bounds: Bounds): void {
    const { width, height } = this.contentBounds
    this.#bounds = bounds
    if (bounds.width !== width || bounds.height !== height) this.emit("resized", undefined)
  }

  #enter(state: DisplayState): void {
    const previous = this.#state
    if (state !== "minimized") this.#isAppearing = false
    if (state === previous || this.#isAppearing) return
    this.#state = state
    // Chosen from the taskbar, a window that we only kept minimised is shown for good.
    if (this.#isKeptHidden && state !== "minimized") this.showInactive()
    if (previous === "fullscreen") this.emit("leftFullScreen", undefined)
    if (state === "fullscreen") this.emit("enteredFullScreen", undefined)
    if (state === "maximized") this.emit("maximized", undefined)
    if (state === "minimized" && this.isVisible) this.emit("minimized", undefined)
  }

  /** On the screen Chromium draws by itself, and who has the keyboard must be true. */
  #checkDrawing(): void {
    this.#frame?.keepDrawing(this.#reasonsToDraw > 0 && !this.isOnScreen)
  }

  #hide(isHidden: boolean): void {
    if (isHidden === this.#isOutOfSight) return
    this.#isOutOfSight = isHidden
    // One that is being minimised is out of sight first.
    const tell = () => this.#isOutOfSight && this.isVisible && !this.isMinimized && this.emit("hidden", undefined)
    if (isHidden) setTimeout(tell, HIDING_SETTLES_MS).unref()
  }

  #lose(frame: WindowFrame): void {
    if (this.#frame !== frame) return
    this.#frame = undefined
    this.#awaitsKeyboard ||= this.hasFocus
    if (this.#isClosing || this.#windows.chromium.isRunning) this.#finish()
    else this.#windows.loseViews(frame.host)
  }

  /** The window's own document is gone, mostly with its renderer, and every view lost its place. */
  #recover(frame: WindowFrame): void {
    if (this.#frame !== frame) return
    this.#frame = undefined
    this.#awaitsKeyboard ||= this.hasFocus
    this.#windows.loseViews(frame.host)
    void frame.finish().then(() => frame.close())
    void this.open()
  }

  #finish(): void {
    if (this.isDestroyed) return
    this.#beginClosing()
    this.isDestroyed = true
    this.isVisible = false
    for (const view of this.#views) view.destroy()
    this.emit("closed", undefined)
    this.clear()
  }

  #stack(): void {
    this.#views.forEach((view, order) => view.setStacking(this, order + 1))
  }
}
