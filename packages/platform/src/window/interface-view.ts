import { deflateRawSync } from "node:zlib"
import { Emitter } from "../emitter.ts"
import type { HostDocument } from "../host/host-document.ts"
import type { KeyPress } from "../shared/keyboard/pressed-key.ts"
import type { Answer, DocumentMessage } from "../shared/port.ts"
import { KEY_CHANNEL, LOST_CHANNEL } from "../shared/port.ts"
import { unlessGone } from "../unless-gone.ts"
import { offerFileToDrag } from "./file-drag.ts"
import type { InterfaceDocument } from "./interface-frames.ts"
import type { NativeView } from "./view.ts"

export interface InterfaceMessage {
  readonly channel: string
  readonly payload: unknown
  /** Where the sending document was loaded from. */
  readonly url: string
}

interface InterfaceViewEvents {
  readonly message: InterfaceMessage
  /** A combination of keys that the document has no use for. */
  readonly key: KeyPress
  readonly loaded: { readonly isComplete: boolean }
  /** The document is gone, though it wasn't closed; it loads again by itself. */
  readonly crashed: undefined
  readonly destroyed: undefined
}

/** How long a document may take to say its first word. A busy machine gets twice as long each time. */
const SPEAKS_WITHIN_MS = 5_000
/** One that is open is at work, and has that many times as long. */
const WORKS_LONGER = 4
const MOST_PATIENCE_MS = 300_000
/** A file that is lost again within this time isn't there at all. */
const COMES_WITHIN_MS = 10_000

const ANY_FILE = "/icon.svg"

type InvokeHandler = (payload: unknown) => Promise<unknown>

/** The text that calls a function with a value. In an object literal `__proto__` would be no key like others. */
const literal = (value: unknown): string => {
  const text = JSON.stringify(value) ?? "undefined"
  return text.includes('"__proto__"') ? `JSON.parse(${JSON.stringify(text)})` : text
}

/** A pipe message of a few million characters takes Chromium seconds, most of them for moving the text. */
const PACKED_FROM = 200_000

const callOf = (channel: string, payload: unknown): string => {
  const [name, text] = [JSON.stringify(channel), literal(payload)]
  if (text.length < PACKED_FROM) return `ferruneReceive(${name}, ${text})`
  const packed = deflateRawSync(JSON.stringify(payload), { level: 1 }).toString("base64")
  return `ferruneUnpack(${name}, "${packed}")`
}

/** One document of the interface: a transparent frame of our own files. */
export class InterfaceView extends Emitter<InterfaceViewEvents> {
  readonly view: NativeView
  readonly #handlers = new Map<string, InvokeHandler>()
  #path: string | undefined
  #document: InterfaceDocument | undefined
  /** The one that last said something. */
  #heard: InterfaceDocument | undefined
  #waiting: Array<string> = []
  #patience = SPEAKS_WITHIN_MS
  #watch: NodeJS.Timeout | undefined
  #lost: { readonly file: string; readonly at: number } | undefined

  constructor(view: NativeView) {
    super()
    this.view = view
    view.on("hosted", (host) => {
      host.on("frames.loaded", ({ id, isComplete }: { id: number; isComplete: boolean }) => {
        if (id !== view.id) return
        this.emit("loaded", { isComplete })
        if (!isComplete) this.#lose(this.#path ?? "")
      })
      host.on("frames.started", ({ id }: { id: number }) => {
        if (id === view.id && (this.#document === undefined || this.#document !== this.#heard)) this.#awaitWord()
      })
      this.#create(host)
    })
    view.on("lost", () => {
      clearTimeout(this.#watch)
      this.#document = undefined
      this.emit("crashed", undefined)
    })
    view.on("destroyed", () => {
      clearTimeout(this.#watch)
      this.#document = undefined
      this.emit("destroyed", undefined)
      this.clear()
    })
  }

  get url(): string {
    return this.#document?.url ?? ""
  }

  /** Shows a file of the interface, e.g. `/index.html?view=overlay`, and shows it again after a crash. */
  load(path: string): void {
    // The first one may have come with its window.
    if (this.#path !== undefined) this.#document = undefined
    this.#path = path
    if (this.view.host) this.#create(this.view.host)
  }

  /** Reaches the listeners of this channel in the document, in order; while a document loads, messages wait for it. */
  send(channel: string, payload?: unknown): void {
    if (this.view.isDestroyed) return
    const call = callOf(channel, payload)
    if (this.#document) this.#run(this.#document, call)
    else this.#waiting.push(call)
  }

  /** Runs code in the document and gives what it promises. */
  async run(code: string, userGesture = false): Promise<unknown> {
    if (this.#document === undefined) throw new Error("The document is gone")
    const { session, contextId } = this.#document
    const { result, exceptionDetails } = await session.send("Runtime.evaluate", {
      expression: code,
      contextId,
      userGesture,
      awaitPromise: true,
      returnByValue: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  /** Answers what the document asks on this channel. A failure reaches it with its text. */
  handle(channel: string, handler: InvokeHandler): void {
    this.#handlers.set(channel, handler)
  }

  /** For `Windows`: the view's document is there, for the first time or after a reload. */
  open(document: InterfaceDocument): void {
    this.#document = document
    for (const call of this.#waiting.splice(0)) this.#run(document, call)
  }

  /** For `Windows`: a document went away. What it was not told yet waits for the next one. */
  close(document: InterfaceDocument): void {
    if (this.#document === document) this.#document = undefined
  }

  /** For `Windows`: what this view's document tells. */
  receive(document: InterfaceDocument, [kind, channel, payload, id]: DocumentMessage): void {
    if (document !== this.#document) return
    if (channel === LOST_CHANNEL) {
      this.#lose(payload as string)
      return
    }
    clearTimeout(this.#watch)
    this.#heard = document
    this.#patience = SPEAKS_WITHIN_MS
    if (channel === KEY_CHANNEL) this.emit("key", payload as KeyPress)
    else if (kind === "message") this.emit("message", { channel, payload, url: document.url })
    else if (id !== undefined) void this.#answer(channel, payload, id)
  }

  /** If the pointer that is down in the document begins to drag, it drags this file; `picture` is an address. */
  offerFile(path: string, picture: string): void {
    if (this.#document === undefined) return
    offerFileToDrag(this.#document, path, picture).catch((cause: unknown) =>
      console.error("A file can't be dragged", cause),
    )
  }

  /** Whether its document still gets files. One that doesn't is loaded again. */
  async getsFiles(): Promise<boolean> {
    const document = this.#document
    if (document === undefined) return true
    const fetched = `fetch("${ANY_FILE}", { cache: "no-store" }).then(() => true, () => false)`
    const isServed = (await unlessGone(this.run(fetched))) !== false
    if (!isServed && document === this.#document) this.loadAgain("gets no more files")
    return isServed
  }

  reload(): void {
    if (this.#path !== undefined) this.load(this.#path)
  }

  /** What was meant for the document that failed waits for the next one, which asks for everything anew. */
  loadAgain(failure: string): void {
    console.warn(`The interface's ${this.#path} ${failure}, and is loaded again`)
    this.reload()
  }

  openDevTools(): void {
    this.view.host?.openDevTools()
  }

  #lose(file: string): void {
    const isMissing = this.#lost?.file === file && performance.now() < this.#lost.at + COMES_WITHIN_MS
    this.#lost = { file, at: performance.now() }
    if (!isMissing) this.loadAgain(`lost ${file}`)
  }

  /** Whatever keeps a document from running leaves its window blank, and the document couldn't say so. */
  #awaitWord(): void {
    clearTimeout(this.#watch)
    const patience = this.#patience
    this.#patience = Math.min(2 * patience, MOST_PATIENCE_MS)
    const giveUp = (failure: string, after: number) => this.loadAgain(`${failure} within ${after / 1000} s`)
    this.#watch = setTimeout(() => {
      if (this.#document === undefined) return giveUp("did not open", patience)
      const longer = patience * WORKS_LONGER
      this.#watch = setTimeout(giveUp, longer, "opened but said nothing", patience + longer).unref()
    }, patience).unref()
  }

  #create(host: HostDocument): void {
    if (this.#path === undefined) return
    host.tell("frames.create", { id: this.view.id, url: this.#path })
  }

  #run({ session, contextId }: InterfaceDocument, expression: string): void {
    session.send("Runtime.evaluate", { expression, contextId, silent: true }).catch((cause: unknown) => {
      // A document that left takes what it was told with it: the next one asks for everything anew.
      if (this.#document?.contextId === contextId && !session.isClosed)
        console.error("The interface was not told", cause)
    })
  }

  async #answer(channel: string, payload: unknown, id: number): Promise<void> {
    this.send("answer", await this.#ask(channel, payload, id))
  }

  async #ask(channel: string, payload: unknown, id: number): Promise<Answer> {
    const handler = this.#handlers.get(channel)
    if (handler === undefined) return { id, error: `Nobody answers ${channel}` }
    try {
      return { id, value: await handler(payload) }
    } catch (cause) {
      return { id, error: cause instanceof Error ? cause.message : String(cause) }
    }
  }
}
