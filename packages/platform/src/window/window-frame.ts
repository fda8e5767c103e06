import type { Chromium } from "../chromium/chromium.ts"
import type { DevTools, DevToolsSession } from "../devtools.ts"
import type { DisplayState } from "../host/document/window.ts"
import { HostDocument } from "../host/host-document.ts"
import type { Rectangle } from "./view.ts"

/** The width of the edge that Chromium keeps around our content to resize the window by. */
export const FRAME = 4

const outer = ({ x, y, width, height }: Rectangle, frame: number) => ({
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

  /** `prepare` runs before the first script of the window's document. */
  static async open(
    chromium: Chromium,
    prepare: (session: DevToolsSession) => Promise<unknown>,
    size: { width: number; height: number },
    at?: Rectangle,
  ): Promise<WindowFrame> {
    const { devtools } = chromium
    const bounds = at ?? (await centered(devtools, size))
    const hidden = Promise.withResolvers<number>()
    const hide = async (targetId: string): Promise<void> => {
      const { windowId } = await devtools.browser.send("Browser.getWindowForTarget", { targetId })
      await devtools.browser.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "minimized" } })
      hidden.resolve(windowId)
    }
    const host = await HostDocument.open(chromium, outer(bounds, FRAME), (session, targetId) =>
      Promise.all([
        hide(targetId),
        session.send("Emulation.setFocusEmulationEnabled", { enabled: true }),
        prepare(session),
      ]),
    )
    return new WindowFrame(devtools, host, await hidden.promise, bounds)
  }

  show(state: DisplayState): void {
    this.setState(state === "minimized" ? "normal" : state)
    this.#send(this.host.session.send("Emulation.setFocusEmulationEnabled", { enabled: false }))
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
