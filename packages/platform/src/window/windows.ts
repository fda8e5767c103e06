import { setTimeout as wait } from "node:timers/promises"
import type { Chromium } from "../chromium/chromium.ts"
import type { DevTools, DevToolsSession } from "../devtools.ts"
import { Emitter } from "../emitter.ts"
import type { HostDocument } from "../host/host-document.ts"
import { giveToDeveloperTools, hearTakenKeys, isReserved } from "../keyboard/hear-taken-keys.ts"
import { keyboardOf } from "../keyboard/keyboard.ts"
import { sendKey } from "../keyboard/send-key.ts"
import { Shortcuts } from "../keyboard/shortcuts.ts"
import type { HeldKey, KeyPress } from "../shared/keyboard/pressed-key.ts"
import { opensField } from "../shared/keyboard/taken-keys.ts"
import { unlessGone } from "../unless-gone.ts"
import { guardFrames } from "./foreign-documents.ts"
import { collectInPauses, heapOf, ownHeap } from "./idle-collection.ts"
import { InterfaceFrames } from "./interface-frames.ts"
import { InterfaceView } from "./interface-view.ts"
import { Schemes } from "./schemes.ts"
import { closeStrays } from "./stray-windows.ts"
import { unzoom } from "./unzoom.ts"
import { NativeView } from "./view.ts"
import { NativeWindow, type NativeWindowOptions } from "./window.ts"

interface WindowsEvents {
  /** A window's document is open, for the first time or again. */
  readonly opened: HostDocument
  /** The developer tools lead to this address. */
  readonly link: string
  /** Chromium's network process died: what documents waited for never comes. */
  readonly networkLost: undefined
  /** A key went down that the page in this frame hasn't heard, though it has the keyboard. */
  readonly pageKey: { readonly frame: string; readonly key: HeldKey }
}

const TAKES_WITHIN_MS = 5_000
const KEEPS_WITHIN_MS = 2_500
const RECONNECTS_WITHIN_MS = 1_000

/** Every window of the application, and every view. */
export class Windows extends Emitter<WindowsEvents> {
  /** Lets the pages in a document that is about to go know. */
  leavePages: ((host: HostDocument) => Promise<void>) | undefined
  readonly chromium: Chromium
  #windows: ReadonlyArray<NativeWindow> = []
  readonly #views = new Set<NativeView>()
  /** While the application quits, closing windows don't ask the user. */
  isQuitting = false

  /** Run before the last window goes, and with it the way to what pages have stored. */
  readonly beforeLast: Array<() => Promise<void>> = []

  readonly schemes = new Schemes()
  /** They work wherever in a window the keyboard is. */
  readonly shortcuts = new Shortcuts()
  /** The text of a function that gets a `Port` and runs in each interface document before its own scripts. */
  bridge: string
  #firstDrawn: Promise<unknown> | undefined
  readonly #firstLoaded = Promise.withResolvers<void>()
  readonly #keyHearings = new WeakMap<DevTools, Promise<unknown>>()
  readonly #interfaces = new Map<number, InterfaceView>()
  readonly #worked = collectInPauses(ownHeap)

  constructor(chromium: Chromium, bridge = "() => {}") {
    super()
    this.chromium = chromium
    this.bridge = bridge
    chromium.whenStarted((devtools) => {
      closeStrays(devtools, chromium.origin, async (url) => {
        if (!(await this.schemes.escapes.mayHaveOpened())) this.emit("link", url)
      })
      for (const window of this.#windows) void window.open()
    })
    chromium.on("disconnected", () => void this.#checkNetwork())
  }

  get all(): ReadonlyArray<NativeWindow> {
    return this.#windows
  }

  /**
   * The one that the user's keys are meant for. A new window lies in front while Chromium still sends them to the last, and
   * several may believe that they have the keyboard.
   */
  get front(): NativeWindow | undefined {
    const { heardIn } = this.shortcuts
    const focused = this.#windows.filter(({ hasFocus }) => hasFocus)
    return (
      this.#windows.findLast(({ isArriving }) => isArriving) ??
      (heardIn && this.#windows.find(({ host }) => host === heardIn)) ??
      focused.toSorted((a, b) => b.focusedAt - a.focusedAt)[0]
    )
  }

  /** Settles when the application's first window shows its interface. A process that starts before then holds it up. */
  async whenFirstDrawn(): Promise<void> {
    await this.#firstDrawn
  }

  /** Settles when the documents of the application's first window have all their files. */
  async whenFirstLoaded(): Promise<void> {
    await Promise.race([this.#firstLoaded.promise, this.#firstDrawn])
  }

  createWindow(options: NativeWindowOptions): NativeWindow {
    const window = new NativeWindow(this, options)
    this.#windows = [...this.#windows, window]
    window.on("opened", (host) => {
      keyboardOf(host)
      host.on("window.key", (key: KeyPress) => this.#runShortcut(key, host))
      host.on("views.pressed", ({ id }) => [...this.#views].find((view) => view.id === id)?.emit("pressed", undefined))
      host.on(
        "window.pinched",
        () => void unlessGone(host.session.send("Emulation.setPageScaleFactor", { pageScaleFactor: 1 })),
      )
      host.on("window.entered", () => void unlessGone(host.session.send("Page.resetNavigationHistory")))
      host.on("window.zoomed", () => void unzoom(host))
      host.on("frames.loaded", () => {
        this.#firstLoaded.resolve()
        void this.takeKeys()
      })
      // Its views come to the document right after this.
      this.#firstDrawn ??= Promise.resolve().then(() => host.call("frames.whenDrawn").catch(() => {}))
      host.session.onAny(collectInPauses(heapOf(host.session)))
      host.session.onAny(this.#worked)
      this.#house()
      this.emit("opened", host)
    })
    window.on("closed", () => {
      this.#windows = this.#windows.filter((other) => other !== window)
    })
    void window.open()
    return window
  }

  /** A view without a window: it lives hidden in the first one until it is added to another. */
  createView(): NativeView {
    const view = new NativeView()
    this.#views.add(view)
    view.on("destroyed", () => this.#views.delete(view))
    // Callers mostly add it to its window at once, and a view that changes its window loads again.
    setImmediate(() => this.#house())
    return view
  }

  /** For windows: settles when this one may go. */
  async whenDispensable(window: NativeWindow): Promise<void> {
    const isLast = this.isQuitting || this.#windows.every((other) => other === window || other.host === undefined)
    const done = () => Promise.all(this.beforeLast.map((run) => run()))
    if (isLast) await Promise.race([done(), wait(KEEPS_WITHIN_MS, undefined, { ref: false })])
  }

  /** For windows: a document is gone with all its views, also those that lay hidden in it outside the stack. */
  loseViews(host: HostDocument): void {
    for (const view of [...this.#views]) if (view.host === host) view.setHost(undefined)
  }

  /** A view for a document of the interface. */
  createInterfaceView(): InterfaceView {
    const view = this.createView()
    const created = new InterfaceView(view)
    this.#interfaces.set(view.id, created)
    created.on("key", (key) => this.#runShortcut(key, view.host))
    view.on("destroyed", () => void this.#interfaces.delete(view.id))
    return created
  }

  /** For windows: what their documents need before anything runs in them. */
  readonly prepareDocument = async (session: DevToolsSession, targetId: string): Promise<void> => {
    const frames = new InterfaceFrames(session, targetId)
    frames.on("opened", (document) => this.#interfaces.get(document.view)?.open(document))
    frames.on("closed", (document) => this.#interfaces.get(document.view)?.close(document))
    frames.on("spoiled", ({ view }) =>
      this.#interfaces.get(view)?.loadAgain("lost its scripts to the blank one before it"),
    )
    frames.on("told", ({ document, message }) => this.#interfaces.get(document.view)?.receive(document, message))
    const installed = frames.install(this.bridge)
    this.chromium.carryFirstFile()
    guardFrames(this.chromium.devtools, session, (news, guest) => {
      const window = this.#windows.find(({ host }) => host?.session === session)
      if ("shortcut" in news) this.#runShortcut(news.shortcut, window?.host)
      else if (window?.host === undefined) return
      else if ("menu" in news) {
        window.menuGuest = guest
        window.host.tell("extensions.menuDue", news.menu)
      } else keyboardOf(window.host).hearGuest(news, guest.name, guest.letIn)
    })
    await Promise.all([installed, this.schemes.watch(this.chromium.devtools, session)])
  }

  /**
   * Settles when the helper extension hears its keys, or when that takes too long. It is started no sooner than a window
   * has loaded something or wants the keyboard.
   */
  takeKeys(): Promise<unknown> {
    const { devtools } = this.chromium
    const hearing =
      this.#keyHearings.get(devtools) ??
      Promise.race([this.#hearKeys(devtools), wait(TAKES_WITHIN_MS, undefined, { ref: false })])
    this.#keyHearings.set(devtools, hearing)
    return hearing
  }

  #runShortcut(key: KeyPress, host: HostDocument | undefined, wasInPage = this.#isInPage(host)): void {
    if (host) keyboardOf(host).run(this.shortcuts, key, wasInPage)
    else this.shortcuts.run(key)
  }

  #isInPage(host: HostDocument | undefined): boolean {
    return this.#windows.some((window) => window.host === host && window.views.some((view) => view.isFocused))
  }

  async #hearKeys(devtools: DevTools): Promise<void> {
    await this.whenFirstDrawn()
    try {
      const { closed } = await hearTakenKeys(devtools, (key, windowId) => {
        const host = this.#windows.find(({ chromiumId }) => chromiumId === windowId)?.host
        void unlessGone(host ? this.#passOn(key, host) : giveToDeveloperTools(devtools, key))
      })
      void closed.then(() => {
        if (!devtools.browser.isClosed) void this.#hearKeys(devtools)
      })
    } catch (cause) {
      if (!devtools.browser.isClosed && !this.chromium.isStopping) console.error("No keys could be taken", cause)
    }
  }

  /** A key that was taken before any document goes to the document that has the keyboard. */
  async #passOn(key: HeldKey, host: HostDocument): Promise<void> {
    const keyboard = keyboardOf(host)
    // No page has a say in this one: it may not have the key, or is between two documents and hears nothing.
    const isOurs = opensField(key) && (isReserved(key) || keyboard.holder.page?.gaps.isOpen === true)
    if (opensField(key)) keyboard.expect()
    const holder = await host.call(isOurs ? "pages.takeKeyboard" : "pages.keyboardHolder")
    if (holder === "Modal") keyboard.decide()
    else if (holder === "Guest") this.#runShortcut(key, host, false)
    else if (holder !== "Interface" && !isOurs) this.emit("pageKey", { ...holder, key })
    else if (isReserved(key) || holder !== "Interface") this.#runShortcut(key, host, holder !== "Interface")
    else await sendKey(host.session, key)
  }

  async #checkNetwork(): Promise<void> {
    await wait(RECONNECTS_WITHIN_MS, undefined, { ref: false })
    const served = await Promise.all([...this.#interfaces.values()].map((view) => view.getsFiles()))
    if (served.includes(false)) this.emit("networkLost", undefined)
  }

  #house(): void {
    const home = this.#windows.find((window) => window.host && !window.host.isClosed)?.host
    if (home) for (const view of this.#views) if (!view.host && !view.window) view.setHost(home)
  }
}
