import type { Bounds } from "@ferrune/engine"
import { Emitter } from "../emitter.ts"
import type { HostDocument } from "../host/host-document.ts"
import { FIRST_VIEW } from "../shared/manifest.ts"
import type { NativeWindow } from "./window.ts"

interface ViewEvents {
  /** The view's element has to be made in this document: at first, after a move and after a crash of everything. */
  readonly hosted: HostDocument
  /** The document that held it is gone, though its window wasn't closed. */
  readonly lost: undefined
  /** It came into a window, after it was in none. */
  readonly placed: undefined
  /** Whether its background is now wholly transparent. */
  readonly cleared: boolean
  readonly focus: boolean
  /** It was pressed, though it has nothing to show yet. */
  readonly pressed: undefined
  /** The view is closed for good. */
  readonly destroyed: undefined
}

let lastId = FIRST_VIEW - 1

/**
 * A place for one interface document or page in a window. Its element lives in a window's host document from the start:
 * before the view has a window, and after it left one, it lies hidden where it was made.
 */
export class NativeView extends Emitter<ViewEvents> {
  readonly id = ++lastId
  bounds: Bounds = { x: 0, y: 0, width: 0, height: 0 }
  isVisible = true
  isDestroyed = false
  isFocused = false
  /** The window that shows the view. */
  window: NativeWindow | undefined
  host: HostDocument | undefined
  #order = 0
  #borderRadius = 0
  #background = "transparent"
  #isOffscreen = false
  #isVeiled = false
  /** It was given the keyboard while its window was still opening. */
  #awaitsFocus = false

  setBounds(bounds: Bounds): void {
    this.bounds = bounds
    this.host?.place({ id: this.id, bounds })
  }

  setVisible(visible: boolean): void {
    this.isVisible = visible
    this.host?.place({ id: this.id, visible: this.#isDrawn })
  }

  setBorderRadius(pixels: number): void {
    this.#borderRadius = pixels
    this.host?.place({ id: this.id, borderRadius: pixels })
  }

  setBackgroundColor(color: string): void {
    this.#background = color
    this.host?.place({ id: this.id, background: color })
    this.emit("cleared", /^#\w{6}00$/.test(color))
  }

  /** A veiled view is drawn, but what lies beneath it is what the user sees. */
  setVeiled(veiled: boolean): void {
    if (this.#isVeiled === veiled) return
    this.#isVeiled = veiled
    this.host?.place({ id: this.id, veiled })
  }

  /** Lets the view be drawn at this size, and pictured, out of sight: shrunk to a dot below everything else. */
  drawOffscreen(width: number, height: number): void {
    this.#isOffscreen = true
    this.bounds = { x: 0, y: 0, width, height }
    this.host?.place({ id: this.id, bounds: this.bounds, offscreen: true, visible: true })
  }

  focus(): void {
    this.host?.giveKeyboard({ id: this.id })
    this.#awaitsFocus = this.host === undefined
  }

  /** For pages, whose focus no other document can see. */
  setFocused(focused: boolean): void {
    this.isFocused = focused
    this.window?.checkFocus()
    this.emit("focus", focused)
  }

  /** For windows: the view's place in their stack. */
  setStacking(window: NativeWindow | undefined, order: number): void {
    if (this.window === window && this.#order === order) return
    const isPlaced = this.window === undefined && window !== undefined
    this.window = window
    this.#order = order
    this.host?.place({ id: this.id, order, visible: this.#isDrawn })
    if (isPlaced) this.emit("placed", undefined)
  }

  /** For windows: the document that holds the view's element from now on; none once it is gone. */
  setHost(host: HostDocument | undefined): void {
    if (this.host === host || this.isDestroyed) return
    const previous = this.host
    this.host = host
    previous?.removeView(this.id)
    if (host) this.#appearIn(host)
    else this.emit("lost", undefined)
  }

  destroy(): void {
    if (this.isDestroyed) return
    this.window?.removeView(this)
    this.host?.removeView(this.id)
    this.isDestroyed = true
    this.host = undefined
    this.emit("destroyed", undefined)
    this.clear()
  }

  /** Something else in the window lies over all of it. */
  get isBuried(): boolean {
    const { x, y, width, height } = this.bounds
    const above = this.window?.views.slice(this.#order) ?? []
    return above.some(
      ({ isVisible, bounds }) =>
        isVisible &&
        bounds.x <= x &&
        bounds.y <= y &&
        bounds.x + bounds.width >= x + width &&
        bounds.y + bounds.height >= y + height,
    )
  }

  get #isDrawn(): boolean {
    return this.isVisible && (this.window !== undefined || this.#isOffscreen)
  }

  #appearIn(host: HostDocument): void {
    host.place({
      id: this.id,
      bounds: this.bounds,
      order: this.#order,
      visible: this.#isDrawn,
      offscreen: this.#isOffscreen,
      veiled: this.#isVeiled,
      borderRadius: this.#borderRadius,
      background: this.#background,
    })
    this.emit("hosted", host)
    if (this.#awaitsFocus) this.focus()
  }
}
