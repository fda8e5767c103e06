import type { Protocol } from "devtools-protocol"
import { type DevTools, DevToolsError, type DevToolsSession } from "../../devtools.ts"
import { Emitter } from "../../emitter.ts"
import { pressKey, pressMouse } from "../../keyboard/program-input.ts"
import { unlessGone } from "../../unless-gone.ts"
import type { NativePage } from "../page.ts"
import { whileDrawn } from "../pictures/capture.ts"
import { isBeyondView, pictureWhole } from "../pictures/whole-picture.ts"
import { clickWithin } from "../running/meant-click.ts"
import { DRIVER_WORLD } from "../scripts/page-scripts.ts"
import { tellStanding } from "./document-standing.ts"
import type { FrameTree } from "./frame-tree.ts"
import { PageConnection } from "./page-connection.ts"

interface ProtocolMessage {
  readonly method: string
  readonly params: unknown
}

export interface ProtocolClientEvents {
  readonly message: ProtocolMessage
  readonly detached: undefined
}

/** They reach beyond the page, and with it into other pages and the interface. */
export const FOREIGN = /^(Browser|Extensions|PWA|SystemInfo|Target|Tethering|IO)\./
const SCREENSHOT_TIMEOUT_MS = 20_000

type Command = (params: Record<string, unknown>, session: DevToolsSession) => Promise<unknown>

/**
 * The DevTools protocol of one page for others. It has a connection of its own, so that neither side notices what the other
 * one switches on. Commands that would do something else to a page in a window than they say are run in our way.
 */
export class ProtocolClient extends Emitter<ProtocolClientEvents> {
  readonly #page: NativePage
  readonly #devtools: () => DevTools
  readonly #connection: PageConnection
  #held: Array<() => void> = []
  #rest: (() => void) | undefined

  constructor(page: NativePage, devtools: () => DevTools) {
    super()
    this.#page = page
    this.#devtools = devtools
    this.#connection = new PageConnection({
      taken: (session) => {
        // What isn't drawn hardly moves on, and its frames of other sites get no mouse.
        this.#rest ??= page.pages.windowOf(page)?.keepDrawing()
        page.dialogs.drive((dialog) => {
          const method = dialog ? "Page.javascriptDialogOpening" : "Page.javascriptDialogClosed"
          const frameId = page.dialogs.askingFrame
          this.emit("message", { method, params: { type: dialog?.kind, message: dialog?.message, frameId } })
        })
        tellStanding(page, page.frames)
        this.#listen(session)
      },
      lost: () => {
        this.#rest?.()
        this.#rest = undefined
        void this.#holdChoosers(false)
        page.dialogs.drive(undefined)
        tellStanding(page, page.frames)
        this.emit("detached", undefined)
      },
    })
  }

  get isAttached(): boolean {
    return this.#connection.session !== undefined
  }

  get tree(): FrameTree | undefined {
    return this.#page.frame?.tree
  }

  attach(): Promise<void> {
    return this.#connection.attach(async () => {
      const { targetId } = await this.#page.opened()
      return this.#devtools().attach(targetId)
    })
  }

  detach(): void {
    this.#connection.detach()
  }

  async send(method: string, params: object = {}): Promise<unknown> {
    const { session } = this.#connection
    if (session === undefined) throw new DevToolsError(method, "Closed", "The page is not attached")
    if (FOREIGN.test(method)) throw new DevToolsError(method, "Refused", `'${method}' wasn't found`)
    const own = this.#commands[method]
    return own ? own(params as Record<string, unknown>, session) : session.send(method, params, { timeout: 0 })
  }

  readonly #commands: Record<string, Command> = {
    // Sent as it is, it reloads the whole window.
    "Page.reload": async ({ ignoreCache }) => {
      this.#page.reload(ignoreCache === true)
      this.#page.lastAct.byProgram()
      return {}
    },
    "Page.close": async () => {
      this.#page.close(true)
      return {}
    },
    "Page.handleJavaScriptDialog": async ({ accept, promptText }) => {
      this.#page.lastAct.byProgram()
      const isAnswered = this.#page.dialogs.answer(accept ? String(promptText ?? "") : undefined)
      if (!isAnswered) throw new DevToolsError("Page.handleJavaScriptDialog", "Refused", "No dialog is showing")
      return {}
    },
    "Page.setInterceptFileChooserDialog": async ({ enabled }) => {
      await this.#holdChoosers(enabled === true)
      return {}
    },
    // `frames` is ours, and so is a key's `frame`: the ones that a press is meant for.
    "Input.dispatchMouseEvent": ({ frames, ...params }, session) => {
      const send = () => session.send("Input.dispatchMouseEvent", params as never, { timeout: 0 })
      if (params.type !== "mousePressed") {
        this.#page.lastAct.byProgram(false)
        return send()
      }
      const meant = frames as ReadonlyArray<string> | undefined
      const press = () => this.#page.lastAct.press(send, params.button === "right")
      return pressMouse(this.#page, () => (meant ? clickWithin(this.#page, meant, press) : press()))
    },
    "Input.dispatchKeyEvent": ({ frame, ...params }, session) =>
      pressKey(this.#page, { ...params, frame: frame as string | undefined }, () =>
        this.#page.lastAct.press(() => session.send("Input.dispatchKeyEvent", params as never, { timeout: 0 })),
      ),
    "Input.insertText": (params, session) =>
      pressKey(this.#page, {}, () =>
        this.#page.lastAct.press(() => session.send("Input.insertText", params as never, { timeout: 0 })),
      ),
    "Page.captureScreenshot": (params, session) =>
      whileDrawn(this.#page, () =>
        isBeyondView(params)
          ? pictureWhole(this.#page, session, params, SCREENSHOT_TIMEOUT_MS)
          : session.send("Page.captureScreenshot", params, { timeout: SCREENSHOT_TIMEOUT_MS }),
      ),
  }

  #listen(session: DevToolsSession): void {
    session.onAny(({ method, params }) => {
      if (method === "Runtime.executionContextCreated") {
        const { context } = params as Protocol.Runtime.ExecutionContextCreatedEvent
        if (context.name === DRIVER_WORLD) return
      }
      // The window tells of them, and of those in frames of other sites too.
      if (!method.startsWith("Page.javascriptDialog")) this.emit("message", { method, params })
    })
  }

  /** Hears of the files that the page asks for, in whichever process, in place of the system's box. */
  async #holdChoosers(enabled: boolean): Promise<void> {
    const hear = (params: unknown) => this.emit("message", { method: "Page.fileChooserOpened", params })
    for (const stop of this.#held.splice(0)) stop()
    const sessions = new Set(this.#page.frames.map(({ session }) => session))
    if (enabled) this.#held = [...sessions].map((session) => session.on("Page.fileChooserOpened", hear))
    await Promise.all(
      [...sessions].map((session) => unlessGone(session.send("Page.setInterceptFileChooserDialog", { enabled }))),
    )
  }
}
