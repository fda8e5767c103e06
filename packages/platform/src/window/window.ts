import { Emitter } from "../emitter.ts"
import { HostDocument } from "../host/host-document.ts"
import type { NativeView } from "./view.ts"
import type { Windows } from "./windows.ts"

export interface NativeWindowOptions {
  readonly width: number
  readonly height: number
}

interface NativeWindowEvents {
  /** The window's document is open, for the first time or again. */
  readonly opened: HostDocument
  readonly closed: undefined
}

export class NativeWindow extends Emitter<NativeWindowEvents> {
  host: HostDocument | undefined
  isDestroyed = false
  readonly #windows: Windows
  readonly #options: NativeWindowOptions
  #views: ReadonlyArray<NativeView> = []

  constructor(windows: Windows, options: NativeWindowOptions) {
    super()
    this.#windows = windows
    this.#options = options
  }

  /** Bottom to top. */
  get views(): ReadonlyArray<NativeView> {
    return this.#views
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

  removeView(view: NativeView): void {
    if (view.window !== this) return
    this.#views = this.#views.filter((other) => other !== view)
    view.setStacking(undefined, 0)
    this.#stack()
  }

  /** For `Windows`: opens the window's document, again after Chromium ended. */
  async open(): Promise<void> {
    const host = await HostDocument.open(this.#windows.chromium, this.#options)
    this.host = host
    this.emit("opened", host)
    for (const view of this.#views) view.setHost(host)
  }

  #stack(): void {
    this.#views.forEach((view, order) => view.setStacking(this, order + 1))
  }
}
