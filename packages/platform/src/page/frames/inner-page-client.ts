import type { Bounds } from "@ferrune/engine"
import { type DevTools, DevToolsError, type DevToolsSession } from "../../devtools.ts"
import { Emitter } from "../../emitter.ts"
import type { HostDocument } from "../../host/host-document.ts"
import { FrameTree } from "./frame-tree.ts"
import { PageConnection } from "./page-connection.ts"
import { FOREIGN, type ProtocolClientEvents } from "./protocol-client.ts"

const ATTACH_TRIES = 100
const ATTACH_RETRY_MS = 20

type Command = (params: Record<string, unknown>, session: DevToolsSession) => Promise<unknown>

/** A page of an extension in the document of a window, such as a popup. */
export interface InnerPage {
  readonly isOpen: boolean
  readonly host: HostDocument
  /** Where it lies in the window. */
  readonly bounds: () => Promise<Bounds>
  /** Its document; nothing before it has loaded. */
  readonly attach: (devtools: DevTools) => Promise<DevToolsSession | undefined>
  /** Hears that the program begins to press something, and that it is done. */
  readonly tellActs?: (isActing: boolean) => Promise<void>
}

/**
 * The DevTools protocol of an extension's page. That is a frame of the window, but its session's pointer and keys reach its
 * own document alone: never what lies around it, nor a question over it.
 */
export class InnerPageClient extends Emitter<ProtocolClientEvents> {
  readonly #page: InnerPage
  readonly #devtools: () => DevTools
  readonly #connection: PageConnection
  tree: FrameTree | undefined

  constructor(page: InnerPage, devtools: () => DevTools) {
    super()
    this.#page = page
    this.#devtools = devtools
    this.#connection = new PageConnection({
      taken: (session) => session.onAny((message) => this.emit("message", message)),
      lost: () => this.emit("detached", undefined),
    })
  }

  get isAttached(): boolean {
    return this.#connection.session !== undefined
  }

  async attach(): Promise<void> {
    await this.#connection.attach(() => this.#find())
    const { session } = this.#connection
    if (session === undefined || this.tree?.main.session === session) return
    const { frameTree } = await session.send("Page.getFrameTree")
    this.tree = new FrameTree(this.#devtools(), session, frameTree.frame.id, [])
    await this.tree.prepared
  }

  detach(): void {
    this.#connection.detach()
  }

  async send(method: string, params: object = {}): Promise<unknown> {
    const { session } = this.#connection
    if (session === undefined) throw new DevToolsError(method, "Closed", "The page is closed")
    const own = this.#commands[method]
    if (own) return own(params as Record<string, unknown>, session)
    if (FOREIGN.test(method)) throw new DevToolsError(method, "Refused", `'${method}' wasn't found`)
    if (!method.startsWith("Input.")) return session.send(method, params, { timeout: 0 })
    await this.#page.tellActs?.(true)
    return session.send(method, params, { timeout: 0 }).finally(() => this.#page.tellActs?.(false))
  }

  readonly #commands: Record<string, Command> = {
    // This is for whole pages.
    "Emulation.setFocusEmulationEnabled": async () => ({}),
    // Only whole pages are pictured, and this one lies in the window's.
    "Page.captureScreenshot": async ({ clip, format }) => {
      const box = await this.#page.bounds()
      const part = (clip ?? { ...box, x: 0, y: 0 }) as Bounds
      const [left, top] = [Math.max(0, part.x), Math.max(0, part.y)]
      const width = Math.max(1, Math.min(part.x + part.width, box.width) - left)
      const height = Math.max(1, Math.min(part.y + part.height, box.height) - top)
      const place = { x: box.x + Math.min(left, box.width - 1), y: box.y + Math.min(top, box.height - 1) }
      return this.#page.host.session.send("Page.captureScreenshot", {
        format: format as "png",
        clip: { ...place, width, height, scale: 1 },
      })
    },
  }

  async #find(): Promise<DevToolsSession> {
    for (let tries = 0; tries < ATTACH_TRIES && this.#page.isOpen; tries++) {
      const found = await this.#page.attach(this.#devtools())
      if (found) return found
      await new Promise((resolve) => setTimeout(resolve, ATTACH_RETRY_MS))
    }
    throw new DevToolsError("attach", "Closed", "The page is closed")
  }
}
