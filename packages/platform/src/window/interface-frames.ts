import type { Protocol } from "devtools-protocol"
import type { DevToolsSession } from "../devtools.ts"
import { Emitter } from "../emitter.ts"
import type { DocumentMessage } from "../shared/port.ts"
import { INTERFACE_SCRIPT } from "./document-scripts.ts"

/** The document that an interface view shows. */
export interface InterfaceDocument {
  readonly view: number
  readonly url: string
  readonly session: DevToolsSession
  readonly contextId: number
}

interface InterfaceFrameEvents {
  /** A document is there and can be spoken to; nothing of its own has run. */
  readonly opened: InterfaceDocument
  readonly closed: InterfaceDocument
  /** The view's document took over the script context of the blank one before it, without what our scripts listen to there. */
  readonly spoiled: { readonly view: number }
  readonly told: { readonly document: InterfaceDocument; readonly message: DocumentMessage }
}

const BINDING = "ferruneSend"

/** Tells apart the interface documents of one window by what Chromium says of their frames, never by their own word. */
export class InterfaceFrames extends Emitter<InterfaceFrameEvents> {
  readonly #session: DevToolsSession
  readonly #frames = new Map<string, { readonly view: number; readonly url: string }>()
  readonly #documents = new Map<number, InterfaceDocument>()
  /** Frames with a script context but no document yet. */
  readonly #early = new Set<string>()
  readonly #top: string

  /** The document of the window's target may have loaded already; its frame has the id of the target. */
  constructor(session: DevToolsSession, targetId: string) {
    super()
    this.#session = session
    this.#top = targetId
    session.on("Page.frameNavigated", ({ frame }) => this.#navigate(frame))
    session.on("Page.frameDetached", ({ frameId }) => {
      this.#frames.delete(frameId)
      this.#early.delete(frameId)
    })
    session.on("Runtime.executionContextCreated", ({ context }) => this.#open(context))
    session.on("Runtime.executionContextDestroyed", ({ executionContextId: id }) => {
      const document = this.#documents.get(id)
      this.#documents.delete(id)
      if (document) this.emit("closed", document)
    })
    session.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      const document = this.#documents.get(executionContextId)
      if (name === BINDING && document) this.emit("told", { document, message: JSON.parse(payload) as DocumentMessage })
    })
  }

  /** Has to be done before the window holds any view. */
  async install(bridge: string): Promise<void> {
    const source = `{ const { port } = ${INTERFACE_SCRIPT}; if (port) (${bridge})(port) }`
    await this.#session.send("Page.addScriptToEvaluateOnNewDocument", { source })
  }

  #navigate({ id, parentId, name, url }: Protocol.Page.Frame): void {
    // The host document names its frames after their views. Frames further down may carry any name.
    if (parentId !== this.#top) return
    const view = this.#frames.get(id)?.view ?? Number(name)
    this.#frames.set(id, { view, url })
    if (this.#early.delete(id)) this.emit("spoiled", { view })
  }

  #open({ id, auxData }: Protocol.Runtime.ExecutionContextDescription): void {
    const { frameId, isDefault } = auxData as { readonly frameId: string; readonly isDefault: boolean }
    const frame = this.#frames.get(frameId)
    if (!isDefault || frameId === this.#top) return
    if (frame === undefined) return void this.#early.add(frameId)
    const document = { ...frame, session: this.#session, contextId: id }
    this.#documents.set(id, document)
    this.emit("opened", document)
  }
}
