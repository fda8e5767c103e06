/*
 * An in-memory page and view, with which tests drive tabs without a real engine. Tests set the
 * public flags to choose how the page behaves and read `loads`, `sent`, `finds` and `ran` to see
 * what was asked of it. Loads, reloads and history steps all pass through `#go`, which records
 * them and then lands at once, or waits if the page is slow. Landing reports itself through
 * `emit`, which feeds the `events` stream and holds events back while nobody listens.
 */
import type { Frame, Page, PageEvent, PageHandlers, PageHistory, View } from "@ferrune/engine"
import { Effect, Queue, Stream } from "effect"

/**
 * Shared by all pages of the module, so ids differ between them. The first page gets 1.
 */
let lastPageId = 0

/** A page for tests: it arrives where it is sent, unless it is `slow`, and objects to being left when told so. */
export class FakePage implements Page {
  readonly id = ++lastPageId
  handlers: PageHandlers = {}
  /** Leaves every load under way until `arrive`. */
  slow = false
  objects = false
  /** Never answers a request to close. */
  hangs = false
  busy = false
  working = false
  touched = false
  audible = false
  muted = false
  frozen = false
  throttled = true
  /** A program acted last. */
  led = false
  focused = 0
  process: number | undefined
  zoomed = 1
  picture: Uint8Array | undefined = Uint8Array.of(1)
  readonly loads: Array<string> = []
  readonly sent: Array<readonly [string, unknown]> = []
  readonly finds: Array<readonly [string, boolean, boolean]> = []
  readonly ran: Array<string> = []
  /** What scripts that run in the page answer. */
  reply: unknown
  #title = ""
  #loading = false
  #destroyed = false
  #history: PageHistory = { entries: [], index: -1 }
  readonly #listeners = new Set<(event: PageEvent) => void>()
  /**
   * Events emitted while there was no listener, kept for the next one that subscribes.
   */
  #missed: Array<PageEvent> = []

  /**
   * Each subscriber gets a listener of its own, which is removed when its scope closes.
   */
  readonly events = Stream.callback<PageEvent>((queue) =>
    Effect.acquireRelease(
      Effect.sync(() => {
        const hear = (event: PageEvent) => {
          Queue.offerUnsafe(queue, event)
          // Ends the stream after the event is queued, so that the subscriber still hears of the
          // destruction.
          if (event._tag === "Destroyed") Queue.endUnsafe(queue)
        }
        this.#listeners.add(hear)
        // Taking the backlog out empties it, so a second subscriber does not hear the same events
        // again.
        this.#missed.splice(0).forEach(hear)
        return hear
      }),
      (hear) => Effect.sync(() => this.#listeners.delete(hear)),
    ),
  )

  emit = (event: PageEvent) => {
    if (this.#listeners.size === 0) this.#missed.push(event)
    // Goes over a copy, so that a listener that leaves or joins during delivery does not change
    // this round.
    for (const hear of [...this.#listeners]) hear(event)
  }

  /** The page commits an address, as a new entry or in place of the current one, and finishes loading it. */
  arrive = (
    url: string,
    title = `Title of ${url}`,
    entries = this.#history.entries.slice(0, this.#history.index + 1),
  ) => {
    // The default `entries` drop whatever lay ahead, as a browser does. With three entries and
    // index 1, two are kept and the new one becomes index 2. To replace the current entry, a test
    // passes a shorter list.
    this.#history = { entries: [...entries, { url, title }], index: entries.length }
    this.#land(title)
  }

  /** The page rewrites or adds an entry without loading a document. */
  pushState = (url: string, replace = false) => {
    // With three entries and index 2, adding keeps all three and moves to index 3, while replacing
    // keeps two and stays at 2.
    const kept = this.#history.entries.slice(0, this.#history.index + (replace ? 0 : 1))
    this.#history = { entries: [...kept, { url, title: this.#title }], index: kept.length }
    this.emit({ _tag: "NavigatedInPage", url, mainFrame: true })
  }

  destroy = () => {
    // A second call emits nothing, so listeners hear of the end once.
    if (this.#destroyed) return
    this.#destroyed = true
    this.emit({ _tag: "Destroyed" })
  }

  /**
   * The caller must have set the history before this, because the Navigated event reads its
   * address from the current entry.
   */
  #land(title: string) {
    this.#title = title
    this.emit({ _tag: "StartedNavigation", mainFrame: true, sameDocument: false })
    this.emit({ _tag: "Navigated", url: this.url() })
    this.emit({ _tag: "TitleChanged", title, explicit: title !== "" })
    // With `slow` still set, the address and title are committed, but no StoppedLoading follows
    // and `isLoading` stays true.
    if (this.slow) return
    this.#loading = false
    this.emit({ _tag: "StoppedLoading" })
  }

  /**
   * Records the request even if it never lands. A slow page stops after StartedLoading, and the
   * test lands it later with `arrive`. On a destroyed page nothing is recorded or emitted.
   */
  #go(url: string, land: () => void) {
    if (this.#destroyed) return
    this.loads.push(url)
    this.#loading = true
    this.emit({ _tag: "StartedLoading" })
    if (!this.slow) land()
  }

  handle = (handlers: PageHandlers) => {
    this.handlers = handlers
  }
  isPrograms = () => this.led
  noteProgram = () => {
    this.led = true
  }
  isDestroyed = () => this.#destroyed
  /**
   * Empty both after destruction and before the first entry, when the index is -1.
   */
  url = () => (this.#destroyed ? "" : (this.#history.entries[this.#history.index]?.url ?? ""))
  title = () => (this.#destroyed ? "" : this.#title)
  isLoading = () => this.#loading && !this.#destroyed
  isInUse = () => this.busy
  holdsWork = () => this.working
  isTouched = () => this.touched
  processId = () => this.process
  isAudible = () => this.audible
  isMuted = () => this.muted
  setMuted = (muted: boolean) => {
    this.muted = muted
  }
  zoom = () => this.zoomed
  setZoom = (factor: number) => {
    this.zoomed = factor
  }
  load = (url: string) => this.#go(url, () => this.arrive(url))
  loadAndWait = (url: string) => Effect.sync(() => this.load(url))
  restore = (history: PageHistory) =>
    this.#go(history.entries[history.index]?.url ?? "", () => {
      // The history is swapped in on landing, so a slow page keeps its old entries while the
      // restore is under way.
      this.#history = history
      this.#land(history.entries[history.index]?.title ?? "")
    })
  history = () => this.#history
  forgetHistory = () => {
    // Keeps the current entry alone and moves the index to 0, after which the page can go neither
    // back nor forward.
    this.#history = { entries: this.#history.entries.slice(this.#history.index, this.#history.index + 1), index: 0 }
  }
  canGoBack = () => this.#history.index > 0
  canGoForward = () => this.#history.index < this.#history.entries.length - 1
  goBack = () => this.#step(-1)
  goForward = () => this.#step(1)
  /**
   * Moves by restoring the same entries at another index, so a step shows up in `loads` with the
   * address it leads to. A step past either end does nothing.
   */
  #step(by: number) {
    const index = this.#history.index + by
    if (this.#history.entries[index] !== undefined) this.restore({ ...this.#history, index })
  }
  /**
   * Each kind of reload records its own words instead of an address, so that a test can tell them
   * apart. The history stays as it is.
   */
  reload = () => this.#go("reload", () => this.#land(this.#title))
  reloadIgnoringCache = () => this.#go("reload without cache", () => this.#land(this.#title))
  forceReload = () => this.#go("force reload", () => this.#land(this.#title))
  focus = () => {
    this.focused++
  }
  /**
   * Without `askFirst` the page goes at once, even if it hangs or objects. Otherwise `hangs` wins
   * over `objects`: the page then stays and nobody is asked.
   */
  close = (askFirst = false) => {
    if (!askFirst) return this.destroy()
    if (this.hangs) return
    if (!this.objects) return this.destroy()
    // A missing handler counts as consent. The page goes in a later microtask even if the answer
    // is there already, so a test has to let time pass.
    void Promise.resolve(this.handlers.beforeUnload?.() ?? true).then((leave) => {
      if (leave) this.destroy()
    })
  }
  setBackgroundThrottling = (throttled: boolean) => {
    this.throttled = throttled
  }
  send = (channel: string, payload: unknown) => void this.sent.push([channel, payload])
  /**
   * Returns the new length of the list, which serves as the request id: the first search is 1, the
   * second 2. Tests use these numbers in their FoundInPage events.
   */
  find = (text: string, forward: boolean, findNext: boolean) => this.finds.push([text, forward, findNext])
  stopFinding = (selection: "Keep" | "Clear") => void this.ran.push(`stop finding: ${selection}`)
  print = () => void this.ran.push("print")
  isDevToolsOpen = () => false
  openDevTools = () => void this.ran.push("open developer tools")
  inspectElement = () => void this.ran.push("inspect element")
  copyImageAt = () => void this.ran.push("copy image")
  replaceMisspelling = (word: string) => void this.ran.push(`write: ${word}`)
  learnSpelling = (word: string) => void this.ran.push(`learn: ${word}`)
  openLink = (url: string) => void this.handlers.openWindow?.(url, "BackgroundTab")
  startDrag = (path: string) => void this.ran.push(`drag: ${path}`)
  invalidate = () => {}
  /**
   * Reads `picture` when the effect runs, so a test may change it between captures.
   */
  capture = Effect.sync(() => this.picture)
  snapshot = () => Effect.sync(() => this.picture)
  frames = (): ReadonlyArray<Frame> => [
    {
      isMain: true,
      url: this.url,
      isDestroyed: this.isDestroyed,
      run: this.run,
      domReady: Effect.void,
      // The history object is replaced by `arrive` and `pushState` but kept by a reload, which
      // matters to a caller that compares documents by identity.
      document: () => this.#history,
      style: (css) => Effect.sync(() => void this.ran.push(`style: ${css}`)),
    },
  ]
  /**
   * Notes the code when the effect runs, not when it is built, and answers with `reply` without
   * evaluating anything.
   */
  run = (code: string) =>
    Effect.sync(() => {
      this.ran.push(code)
      return this.reply
    })
  runIsolated = (_: number, code: string) => this.run(code)
  devTools = undefined
  freezing = {
    isFrozen: () => this.frozen,
    freeze: () => {
      this.frozen = true
    },
    resume: () => {
      this.frozen = false
    },
  }
}

export class FakeView implements View {
  readonly ready = Effect.void
  bounds = { x: 0, y: 0, width: 0, height: 0 }
  visible = true
  radius = 0
  background = ""
  top: Uint8Array | undefined

  readonly page: FakePage

  /**
   * The default is evaluated for each call, so views do not share a page.
   */
  constructor(page = new FakePage()) {
    this.page = page
  }

  setBounds = (bounds: FakeView["bounds"]) => {
    this.bounds = bounds
  }
  setVisible = (visible: boolean) => {
    this.visible = visible
  }
  setBorderRadius = (pixels: number) => {
    this.radius = pixels
  }
  setBackgroundColor = (color: string) => {
    this.background = color
  }
  captureTop = () => Effect.sync(() => this.top)
}

/** Its page is under way until it arrives. */
export const slowView = (): FakeView => {
  const view = new FakeView()
  // Set before the view is handed out, so that its very first load is left under way.
  view.page.slow = true
  return view
}
