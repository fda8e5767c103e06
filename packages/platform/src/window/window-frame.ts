import { isDeepStrictEqual } from "node:util"
import type { Chromium } from "../chromium/chromium.ts"
import { createWindowTarget, type WindowPlace } from "../chromium/first-window.ts"
import type { DevTools, DevToolsSession } from "../devtools.ts"
import type { DisplayState } from "../host/document/window.ts"
import { HostDocument } from "../host/host-document.ts"
import type { Rectangle } from "./view.ts"

/** The width of the edge that Chromium keeps around our content to resize the window by. */
export const FRAME = 4

const outer = ({ x, y, width, height }: Rectangle, frame: number): WindowPlace => ({
  left: Math.round(x - frame),
  top: Math.round(y - frame),
  width: Math.round(width + 2 * frame),
  height: Math.round(height + 2 * frame),
})

/** Where a window of this size lies in the middle of the first screen, and how much of the size fits there. */
const centered = async (
  devtools: DevTools,
  { width, height }: { width: number; height: number },
): Promise<Rectangle> => {
  const { screenInfos } = await devtools.browser.send("Emulation.getScreenInfos")
  const screen = screenInfos.find(({ isPrimary }) => isPrimary) ?? screenInfos[0]
  if (screen === undefined) return { x: FRAME, y: FRAME, width, height }
  const fitting = {
    width: Math.min(width, screen.availWidth - 2 * FRAME),
    height: Math.min(height, screen.availHeight - 2 * FRAME),
  }
  return {
    x: screen.availLeft + Math.round((screen.availWidth - fitting.width) / 2),
    y: screen.availTop + Math.round((screen.availHeight - fitting.height) / 2),
    ...fitting,
  }
}

export interface FrameOptions {
  readonly size: { readonly width: number; readonly height: number }
  /** In the middle of the screen when absent. */
  readonly at?: Rectangle | undefined
  readonly isHidden: boolean
  /** Runs before the window's document holds any view. */
  readonly prepare: (session: DevToolsSession) => Promise<unknown>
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
    const { devtools, origin } = chromium
    const { browser } = devtools
    const first = options.isHidden ? undefined : chromium.takeFirstWindow()
    const bounds = options.at ?? (await centered(devtools, options.size))
    const place = outer(bounds, FRAME)
    const targetId = await (first?.targetId ?? createWindowTarget(browser, origin, place))
    const setUp = async (): Promise<number> => {
      const { windowId } = await browser.send("Browser.getWindowForTarget", { targetId })
      if (options.isHidden)
        await browser.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "minimized" } })
      if (first && !isDeepStrictEqual(first.place, place))
        await browser.send("Browser.setWindowBounds", { windowId, bounds: place })
      return windowId
    }
    const windowId = setUp()
    windowId.catch(() => {})
    const host = await HostDocument.open(devtools, targetId, (session) =>
      Promise.all([
        options.isHidden && session.send("Emulation.setFocusEmulationEnabled", { enabled: true }),
        options.prepare(session),
      ]),
    )
    if (first) chromium.keepFirstPlace(place)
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
      const change = { windowId: this.#windowId, bounds: outer(next, frame) }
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
