import { type ControlledFrame, DENIED_URL } from "../page/frames/controlled-frame.ts"
import type { PageFrame } from "../page/frames/frame-tree.ts"
import { unlessGone } from "../unless-gone.ts"
import { sendWarning } from "./given-keys.ts"
import { keyboardOf } from "./keyboard.ts"

interface Gap {
  /** The next document is there, and whatever the frame tells is said of it. */
  readonly isCommitted: boolean
  readonly limit: NodeJS.Timeout | undefined
}

/** A document may run no script. */
const LONGEST_MS = 2_000
/** Nothing tells of a service worker's answer before it is too late. The present document is not kept waiting for a slow one. */
const WORKER_ANSWERS_MS = 500
/** These come sooner than the word of our script from a document that is busy. */
const SIGNS_OF_ROOT = new Set(["firstPaint", "DOMContentLoaded"])

/**
 * From a server's answer until the next document has its root element, no script hears a key, and Chromium would act on it.
 * For that moment the page takes no input.
 */
export class DocumentGaps {
  readonly #hasKeyboard: (frame: PageFrame) => boolean
  readonly #gaps = new Map<PageFrame, Gap>()
  #frame: ControlledFrame | undefined
  /** Settles when the page takes input again. */
  ended: Promise<unknown> = Promise.resolve()
  #end = (): void => {}

  constructor(hasKeyboard: (frame: PageFrame) => boolean) {
    this.#hasKeyboard = hasKeyboard
  }

  get isOpen(): boolean {
    return this.#gaps.size > 0
  }

  watch(watched: ControlledFrame): void {
    const { session, tree } = watched
    this.closeAll()
    this.#frame = watched
    tree.on("navigated", ({ frame }) => this.#open(frame, true))
    session.on("Page.frameStartedNavigating", ({ frameId, url, navigationType }) => {
      const isRequested = url.startsWith("http") && url !== DENIED_URL && !/sameDocument/i.test(navigationType)
      if (frameId === tree.main.id && isRequested) this.#open(tree.main, false, WORKER_ANSWERS_MS)
    })
    tree.on("removed", (frame) => this.#close(frame))
    tree.on("message", ({ frame, channel, payload: hasRoot }) => {
      if (channel !== "hasRoot") return
      if (hasRoot) this.#rooted(frame)
      else if (frame === tree.main) this.#set(frame, { isCommitted: true, limit: undefined })
    })
    session.on("Page.lifecycleEvent", ({ frameId, name }) => SIGNS_OF_ROOT.has(name) && this.#rooted(tree.get(frameId)))
    session.on("Page.frameStoppedLoading", ({ frameId }) => this.#close(tree.get(frameId)))
    void unlessGone(session.send("Page.setLifecycleEventsEnabled", { enabled: true }, { timeout: 0 }))
  }

  /** The frame's request goes to a server, is given up, or brings a file to save. */
  keepsDocument(frameId?: string): void {
    const tree = this.#frame?.tree
    this.#close(frameId === undefined ? tree?.main : tree?.get(frameId))
  }

  /** A server has answered the frame, and Chromium hasn't seen that yet. */
  async answered(frameId: string): Promise<void> {
    const frame = this.#frame?.tree.get(frameId)
    if (frame && this.#hasKeyboard(frame)) await this.#leaving()
    if (frame) this.#open(frame, false)
  }

  /** The user types for a field that is just opening: whatever still comes here has to be heard, but not by the page. */
  letIn(): void {
    if (this.isOpen) void this.#takeInput()
  }

  closeAll(): void {
    for (const frame of [...this.#gaps.keys()]) this.#close(frame)
  }

  #open(frame: PageFrame, isCommitted: boolean, longest = LONGEST_MS): void {
    if (frame.parentId !== undefined && !this.#hasKeyboard(frame)) return
    this.#set(frame, { isCommitted, limit: setTimeout(() => this.#close(frame), longest).unref() })
  }

  #close(frame: PageFrame | undefined): void {
    if (frame) this.#set(frame, undefined)
  }

  #rooted(frame: PageFrame | undefined): void {
    if (frame && this.#gaps.get(frame)?.isCommitted) this.#close(frame)
  }

  #set(frame: PageFrame, gap: Gap | undefined): void {
    const wasOpen = this.isOpen
    const before = this.#gaps.get(frame)
    clearTimeout(before?.limit)
    if (gap) this.#gaps.set(frame, gap)
    else this.#gaps.delete(frame)
    if (this.isOpen === wasOpen) return
    if (this.isOpen) this.#begin()
    else (before?.isCommitted ? this.#ignoreInput(false) : this.#takeInput()).then(this.#end)
  }

  #begin(): void {
    const { promise, resolve } = Promise.withResolvers<void>()
    const [frame, since] = [this.#frame, Date.now()]
    this.ended = promise.then(() => frame && keyboardOf(frame.host).missed(frame, since))
    this.#end = resolve
    if (!this.#leaving()) void this.#ignoreInput(true)
  }

  #leaving(): Promise<unknown> | undefined {
    return this.#frame && keyboardOf(this.#frame.host).leaving
  }

  /** The document stays, at least for now, and hasn't heard the shortcuts of the meantime. */
  async #takeInput(): Promise<void> {
    const isTaken = this.#ignoreInput(false)
    if (this.#frame) void sendWarning(this.#frame.host.session)
    await isTaken
  }

  async #ignoreInput(ignore: boolean): Promise<void> {
    if (this.#frame) await unlessGone(this.#frame.session.send("Input.setIgnoreInputEvents", { ignore }))
  }
}
