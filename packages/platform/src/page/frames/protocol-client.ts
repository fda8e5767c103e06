import { setTimeout } from "node:timers/promises"
import type { Protocol } from "devtools-protocol"
import { type DevTools, DevToolsError, type DevToolsSession } from "../../devtools.ts"
import { Emitter } from "../../emitter.ts"
import { pressKey, pressMouse } from "../../keyboard/program-input.ts"
import type { NativePage } from "../page.ts"
import { whileDrawn } from "../pictures/capture.ts"
import { isBeyondView, pictureWhole } from "../pictures/whole-picture.ts"
import { clickWithin } from "../running/meant-click.ts"
import { DRIVER_WORLD } from "../scripts/page-scripts.ts"
import { tellDriven } from "./driven-documents.ts"
import { PageConnection } from "./page-connection.ts"

export interface ProtocolMessage {
  readonly method: string
  readonly params: unknown
  /** Absent for the page's own target. */
  readonly sessionId: string | undefined
}

export interface ProtocolClientEvents {
  readonly message: ProtocolMessage
  readonly detached: undefined
}

/** They reach beyond the page, and with it into other pages and the interface. */
export const FOREIGN = /^(Browser|Extensions|PWA|SystemInfo|Target|Tethering|IO)\./
const ALLOWED_TARGET_COMMAND = "Target.setAutoAttach"
const DIALOG_PATIENCE_MS = 2_000
const PAUSE_MS = 10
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
  #sessions = new Map<string, DevToolsSession>()

  constructor(page: NativePage, devtools: () => DevTools) {
    super()
    this.#page = page
    this.#devtools = devtools
    this.#connection = new PageConnection({
      taken: (session) => {
        page.dialogs.drive((question) => {
          const method = question === "Opened" ? "Page.javascriptDialogOpening" : "Page.javascriptDialogClosed"
          this.emit("message", { method, params: { type: "beforeunload", message: "" }, sessionId: undefined })
        })
        tellDriven(page, page.frames)
        this.#listen(session, undefined)
      },
      lost: () => {
        this.#sessions = new Map()
        page.dialogs.drive(undefined)
        tellDriven(page, page.frames)
        this.emit("detached", undefined)
      },
    })
  }

  get isAttached(): boolean {
    return this.#connection.session !== undefined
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

  async send(method: string, params: object = {}, sessionId?: string): Promise<unknown> {
    const session = sessionId === undefined ? this.#connection.session : this.#sessions.get(sessionId)
    if (session === undefined || session.isClosed) throw new DevToolsError(method, "Closed", "The page is not attached")
    if (FOREIGN.test(method) && method !== ALLOWED_TARGET_COMMAND)
      throw new DevToolsError(method, "Refused", `'${method}' wasn't found`)
    const own = this.#commands[method]
    return own ? own(params as Record<string, unknown>, session) : session.send(method, params, { timeout: 0 })
  }

  readonly #commands: Record<string, Command> = {
    // Sent as it is, it reloads the whole window.
    "Page.reload": async ({ ignoreCache }) => {
      this.#page.reload(ignoreCache === true)
      return {}
    },
    "Page.close": async () => {
      this.#page.close(true)
      return {}
    },
    "Page.handleJavaScriptDialog": async ({ accept, promptText }) => {
      // The page's target tells of a dialog before the window does.
      for (let waited = 0; waited < DIALOG_PATIENCE_MS && !this.#page.dialogs.isOpen; waited += PAUSE_MS)
        await setTimeout(PAUSE_MS)
      const isAnswered = this.#page.dialogs.answer(accept ? String(promptText ?? "") : undefined)
      if (!isAnswered) throw new DevToolsError("Page.handleJavaScriptDialog", "Refused", "No dialog is showing")
      return {}
    },
    // `frames` is ours: the ones that a press is meant for.
    "Input.dispatchMouseEvent": ({ frames, ...params }, session) => {
      const send = () => session.send("Input.dispatchMouseEvent", params as never, { timeout: 0 })
      if (params.type !== "mousePressed") return send()
      const meant = frames as ReadonlyArray<string> | undefined
      return pressMouse(this.#page, () => (meant ? clickWithin(this.#page, meant, send) : send()))
    },
    "Input.dispatchKeyEvent": (params, session) =>
      pressKey(this.#page, params, (timestamp) =>
        session.send("Input.dispatchKeyEvent", { ...params, timestamp } as never, { timeout: 0 }),
      ),
    "Input.insertText": (params, session) =>
      pressKey(this.#page, {}, () => session.send("Input.insertText", params as never, { timeout: 0 })),
    "Page.captureScreenshot": (params, session) =>
      whileDrawn(this.#page, () =>
        isBeyondView(params)
          ? pictureWhole(this.#page, session, params, SCREENSHOT_TIMEOUT_MS)
          : session.send("Page.captureScreenshot", params, { timeout: SCREENSHOT_TIMEOUT_MS }),
      ),
  }

  #listen(session: DevToolsSession, sessionId: string | undefined): void {
    session.onAny(({ method, params }) => {
      if (method === "Runtime.executionContextCreated") {
        const { context } = params as Protocol.Runtime.ExecutionContextCreatedEvent
        if (context.name === DRIVER_WORLD) return
      }
      // Chromium lets the page go at once, whatever it says.
      if (method === "Page.javascriptDialogOpening" && (params as { type?: string }).type === "beforeunload") return
      if (method === "Target.attachedToTarget") this.#adopt(params as Protocol.Target.AttachedToTargetEvent)
      this.emit("message", { method, params, sessionId })
    })
  }

  #adopt({ sessionId }: Protocol.Target.AttachedToTargetEvent): void {
    const session = this.#devtools().session(sessionId)
    this.#sessions.set(sessionId, session)
    this.#listen(session, sessionId)
    void session.closed.then(() => this.#sessions.delete(sessionId))
  }
}
