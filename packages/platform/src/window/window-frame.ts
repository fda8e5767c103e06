import { setTimeout as wait } from "node:timers/promises"
import type { Bounds, Size } from "@ferrune/engine"
import type { Chromium } from "../chromium/chromium.ts"
import { FRAME, outerBounds } from "../chromium/window-target.ts"
import { type DevTools, DevToolsError, type DevToolsSession, isLate } from "../devtools.ts"
import { Emitter } from "../emitter.ts"
import { HostDocument, LostDocument } from "../host/host-document.ts"
import type { DisplayState, WindowReading } from "../shared/host-events.ts"
import { unlessGone } from "../unless-gone.ts"

interface FrameOptions {
  /** With a size alone, the window lies in the middle of the screen. */
  readonly place: Size | Bounds
  readonly isHidden: boolean
  /** Runs before the window's document holds any view. */
  readonly prepare: (session: DevToolsSession, targetId: string) => Promise<unknown>
}

/** By then a window that was hidden has a focus of its own. */
const APPEARS_WITHIN_MS = 1_000
const FULL_SCREEN_CHECK_MS = 500
/** However busy the machine is: its user waits for the window to go. */
const FINISHES_WITHIN_MS = 3_000
/** Where Chromium never gets the document, no window can open. */
const TRIES = 10

/** Nobody takes the recording. */
const RECORDING = { format: "jpeg", quality: 1, maxWidth: 10, maxHeight: 10 } as const

const RESTORE_CHECK_MS = 10
const RESTORE_CHECKS = 100

/** An empty window that is given the keyboard against our wish loads again at Chromium's key for that. */
export const hasReloaded = (cause: unknown): boolean =>
  cause instanceof DevToolsError && cause.message.includes("Cannot find context")

/**
 * Chromium's window around one host document. It can't be made hidden, only minimised; it draws all the same, so that its
 * documents are ready when it is shown.
 */
export class WindowFrame extends Emitter<{ readonly reading: WindowReading }> {
  readonly host: HostDocument
  readonly bounds: Bounds
  readonly #devtools: DevTools
  readonly #manifestId: string
  readonly windowId: number
  /** Chromium has had no window before it. */
  readonly isFirst: boolean
  #wanted: Bounds | undefined
  #reading: WindowReading | undefined
  #check: NodeJS.Timeout | undefined
  #isKeptDrawing = false
  #unmaximizing: Promise<void> | undefined

  private constructor(
    { devtools, manifestId }: Chromium,
    host: HostDocument,
    windowId: number,
    bounds: Bounds,
    isFirst = false,
  ) {
    super()
    this.isFirst = isFirst
    this.#devtools = devtools
    this.#manifestId = manifestId
    this.host = host
    this.windowId = windowId
    this.bounds = bounds
    host.on("window.reading", (reading: WindowReading) => {
      this.#reading = reading
      this.#send(this.#tellReading())
    })
  }

  static async open(chromium: Chromium, options: FrameOptions, tries = TRIES): Promise<WindowFrame> {
    const { devtools } = chromium
    const { browser } = devtools
    const { targetId, bounds, isDot, isFirst } = await chromium.openWindow(options.place, options.isHidden)
    const setUp = async (): Promise<number> => {
      const { windowId } = await browser.send("Browser.getWindowForTarget", { targetId })
      if (options.isHidden)
        await browser.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "minimized" } })
      return windowId
    }
    const windowId = setUp()
    windowId.catch(() => {})
    const host = await HostDocument.open(devtools, targetId, (session) => options.prepare(session, targetId)).catch(
      (cause: unknown) => {
        // Left as it is, such a window would stay empty for ever.
        if (hasReloaded(cause) || isLate(cause) || (cause instanceof LostDocument && tries > 1)) return undefined
        void browser.send("Target.closeTarget", { targetId }).catch(() => {})
        throw cause
      },
    )
    if (host === undefined) {
      await browser.send("Target.closeTarget", { targetId })
      return WindowFrame.open(chromium, options, tries - 1)
    }
    if (isDot) await host.call("window.grow", bounds)
    const frame = new WindowFrame(chromium, host, await windowId, bounds, isFirst)
    // Not sooner: the blank document before this one would leave with it, and Chromium's process for that would crash.
    if (options.isHidden) frame.#pretendFocus(true)
    return frame
  }

  /** Ends the pretence that kept a hidden window drawing. */
  reveal(): void {
    this.setState("normal")
    this.#rest()
  }

  /**
   * Out of sight, documents draw when Chromium believes them to be focused, and it puts together what they drew when that is
   * recorded. Afterwards a window that was never shown rests like a minimised one.
   */
  keepDrawing(isKept: boolean): void {
    if (isKept === this.#isKeptDrawing) return
    this.#isKeptDrawing = isKept
    if (isKept) {
      this.#pretendFocus(true)
      this.#tell("Page.startScreencast", RECORDING)
    } else {
      this.#tell("Page.stopScreencast")
      this.#rest()
    }
  }

  focus(): void {
    this.#send(this.host.session.send("Page.bringToFront"))
  }

  /** "normal" takes a window that is minimised or full screen back to what it was before. */
  setState(windowState: DisplayState): void {
    const change = { windowId: this.windowId, bounds: { windowState } }
    this.#send(this.#devtools.browser.send("Browser.setWindowBounds", change).then(() => this.#tellReading()))
  }

  /** Gives a window that was never meant to be maximised its size. */
  unmaximize(bounds: Bounds): void {
    this.#unmaximizing ??= this.#shrink(bounds).finally(() => {
      this.#unmaximizing = undefined
    })
    this.#send(this.#unmaximizing)
  }

  /** Chromium may have left already, and would then make a maximised window small. */
  leaveFullScreen(): void {
    this.#send(this.readState().then((state) => state === "fullscreen" && this.setState("normal")))
  }

  /** Its document hears of a change later than Chromium. */
  async readState(): Promise<DisplayState | undefined> {
    const { bounds } = await this.#devtools.browser.send("Browser.getWindowBounds", { windowId: this.windowId })
    return bounds.windowState
  }

  /** A window that grows gets new bounds for every frame; those that come too late for Chromium are left out. */
  setBounds(bounds: Bounds, frame: number): void {
    const isBusy = this.#wanted !== undefined
    this.#wanted = bounds
    if (!isBusy) void this.#applyBounds(frame)
  }

  /**
   * Settles when the window may go. A document that hangs makes nothing more either. Chromium waits at a lock for the storage of
   * a new frame, and all of it ends when the frame's window is gone by then: the second command waits there too.
   */
  async finish(): Promise<void> {
    await unlessGone(this.host.call("pages.finish", undefined, { timeout: FINISHES_WITHIN_MS }))
    await unlessGone(this.#devtools.browser.send("PWA.getOsAppState", { manifestId: this.#manifestId }))
  }

  close(): void {
    this.#send(this.#devtools.browser.send("Target.closeTarget", { targetId: this.host.targetId }))
  }

  /** Between maximised and full screen the size may stay the same, and then the document hears of nothing. */
  async #tellReading(): Promise<void> {
    const reading = this.#reading
    if (reading === undefined) return
    if (reading.state !== "maximized" && reading.state !== "fullscreen") return this.emit("reading", reading)
    const known = await this.readState()
    if (reading !== this.#reading) return
    const state = known === "fullscreen" || known === "maximized" ? known : reading.state
    this.emit("reading", { ...reading, state })
    clearTimeout(this.#check)
    if (state === "fullscreen") this.#check = setTimeout(() => this.#send(this.#tellReading()), FULL_SCREEN_CHECK_MS)
  }

  #rest(): void {
    setTimeout(() => this.#isKeptDrawing || this.#pretendFocus(false), APPEARS_WITHIN_MS)
  }

  #pretendFocus(enabled: boolean): void {
    this.#tell("Emulation.setFocusEmulationEnabled", { enabled })
  }

  #tell(...command: Parameters<DevToolsSession["send"]>): void {
    if (!this.host.isClosed) this.#send(this.host.session.send(...command))
  }

  async #shrink(wanted: Bounds): Promise<void> {
    const { windowId } = this
    const { browser } = this.#devtools
    await browser.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "normal" } })
    for (let checks = 0; checks < RESTORE_CHECKS; checks++) {
      const { bounds } = await browser.send("Browser.getWindowBounds", { windowId })
      if (bounds.windowState !== "maximized") break
      await wait(RESTORE_CHECK_MS)
    }
    await browser.send("Browser.setWindowBounds", { windowId, bounds: outerBounds(wanted, FRAME) })
  }

  async #applyBounds(frame: number): Promise<void> {
    for (let next = this.#wanted; next; next = this.#wanted === next ? undefined : this.#wanted) {
      const change = { windowId: this.windowId, bounds: outerBounds(next, frame) }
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
