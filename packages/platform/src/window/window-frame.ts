import type { Chromium } from "../chromium/chromium.ts"
import { outerBounds, type Rectangle, type Size } from "../chromium/window-target.ts"
import type { DevTools, DevToolsSession } from "../devtools.ts"
import type { DisplayState } from "../host/document/window.ts"
import { HostDocument } from "../host/host-document.ts"

export interface FrameOptions {
  /** With a size alone, the window lies in the middle of the screen. */
  readonly place: Size | Rectangle
  readonly isHidden: boolean
  /** Runs before the window's document holds any view. */
  readonly prepare: (session: DevToolsSession, targetId: string) => Promise<unknown>
}

/**
 * Chromium's window around one host document. It can't be made hidden, only minimised; it draws all the same, so that its
 * documents are ready when it is shown.
 */
export class WindowFrame {
  readonly host: HostDocument
  readonly bounds: Rectangle
  readonly #devtools: DevTools
  readonly #windowId: number
  #wanted: Rectangle | undefined

  private constructor(devtools: DevTools, host: HostDocument, windowId: number, bounds: Rectangle) {
    this.#devtools = devtools
    this.host = host
    this.#windowId = windowId
    this.bounds = bounds
  }

  static async open(chromium: Chromium, options: FrameOptions): Promise<WindowFrame> {
    const { devtools } = chromium
    const { browser } = devtools
    const { targetId, bounds } = await chromium.openWindow(options.place)
    const setUp = async (): Promise<number> => {
      const { windowId } = await browser.send("Browser.getWindowForTarget", { targetId })
      if (options.isHidden)
        await browser.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "minimized" } })
      return windowId
    }
    const windowId = setUp()
    windowId.catch(() => {})
    const host = await HostDocument.open(devtools, targetId, (session) =>
      Promise.all([
        options.isHidden && session.send("Emulation.setFocusEmulationEnabled", { enabled: true }),
        options.prepare(session, targetId),
      ]),
    )
    return new WindowFrame(devtools, host, await windowId, bounds)
  }

  show(state: DisplayState): void {
    this.setState(state === "minimized" ? "normal" : state)
    setTimeout(() => {
      if (!this.host.isClosed)
        this.#send(this.host.session.send("Emulation.setFocusEmulationEnabled", { enabled: false }))
    }, 1000)
  }

  focus(): void {
    this.#send(this.host.session.send("Page.bringToFront"))
  }

  setState(windowState: DisplayState): void {
    this.#send(
      this.#devtools.browser.send("Browser.setWindowBounds", { windowId: this.#windowId, bounds: { windowState } }),
    )
  }

  /** A window that grows gets new bounds for every frame; those that come too late for Chromium are left out. */
  setBounds(bounds: Rectangle, frame: number): void {
    const isBusy = this.#wanted !== undefined
    this.#wanted = bounds
    if (!isBusy) void this.#applyBounds(frame)
  }

  close(): void {
    this.#send(this.#devtools.browser.send("Target.closeTarget", { targetId: this.host.targetId }))
  }

  async #applyBounds(frame: number): Promise<void> {
    for (let next = this.#wanted; next; next = this.#wanted === next ? undefined : this.#wanted) {
      const change = { windowId: this.#windowId, bounds: outerBounds(next, frame) }
      await this.#devtools.browser.send("Browser.setWindowBounds", change).catch((cause) => this.#complain(cause))
    }
    this.#wanted = undefined
  }

  #send(command: Promise<unknown>): void {
    command.catch((cause) => this.#complain(cause))
  }

  #complain(cause: unknown): void {
    if (!this.host.isClosed) console.error("Chromium refused a change of the window", cause)
  }
}
