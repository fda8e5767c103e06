import type { Chromium } from "../chromium/chromium.ts"
import { NativeView } from "./view.ts"
import { NativeWindow, type NativeWindowOptions } from "./window.ts"

/** Every window of the application, and the views that have none yet. */
export class Windows {
  readonly chromium: Chromium
  #windows: ReadonlyArray<NativeWindow> = []
  readonly #homeless = new Set<NativeView>()
  /** While the application quits, closing windows ask nobody. */
  isQuitting = false

  constructor(chromium: Chromium) {
    this.chromium = chromium
    chromium.on("started", () => this.#windows.forEach((window) => this.#open(window)))
  }

  /** False from Chromium's end to its next start. */
  get isRunning(): boolean {
    return !this.chromium.devtools.browser.isClosed
  }

  get all(): ReadonlyArray<NativeWindow> {
    return this.#windows
  }

  createWindow(options: NativeWindowOptions): NativeWindow {
    const window = new NativeWindow(this, options)
    this.#windows = [...this.#windows, window]
    window.on("opened", () => this.#house())
    window.on("closed", () => {
      this.#windows = this.#windows.filter((other) => other !== window)
    })
    this.#open(window)
    return window
  }

  /** A view without a window: it lives hidden in the first one until it is added to another. */
  createView(): NativeView {
    const view = new NativeView()
    this.#homeless.add(view)
    // Callers mostly add it to its window at once, and a view that changes its window loads again.
    setImmediate(() => this.#house())
    return view
  }

  #open(window: NativeWindow): void {
    window.open().catch((cause: unknown) => {
      if (this.isRunning) console.error("A window could not be opened", cause)
    })
  }

  #house(): void {
    const home = this.#windows.find((window) => window.host && !window.host.isClosed)?.host
    for (const view of this.#homeless) {
      if (view.isDestroyed || view.host || view.window) this.#homeless.delete(view)
      else if (home) view.setHost(home)
    }
  }
}
