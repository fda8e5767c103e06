import type { Readable, Writable } from "node:stream"
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.js"
import { messageSize, readMessage, writeMessage } from "./devtools-messages.ts"
import { Emitter } from "./emitter.ts"
import { onThisMachine } from "./this-machine.ts"

/** Large messages cost Chromium far less in this form than in JSON, which it reads and writes several times over. */
export const PIPE_FLAG = "--remote-debugging-pipe=cbor"

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

type CommandName = keyof Commands
export type EventName = keyof Events
export type ParamsOf<Name extends CommandName> = Commands[Name]["paramsType"][0]
type ResultOf<Name extends CommandName> = Commands[Name]["returnType"]

/** How long a command may take unless its caller says otherwise: several commands never answer. */
const COMMAND_TIMEOUT_MS = 10_000

/** Chromium drops the whole connection, and every page with it, over a message above 100 MiB. */
const MAX_MESSAGE_BYTES = 96 * 1024 * 1024

/** After a crash Chromium keeps these for the next process, however long that takes. */
const NEEDS_PROCESS =
  /^(Runtime|DOM|CSS|Input)\.|^Page\.(createIsolatedWorld|getFrameTree|getLayoutMetrics|captureScreenshot)$/

/** What Chromium says when the page, frame, document, session or node is gone that a command was about. */
const GONE = new RegExp(
  [
    "^Not attached to an active page",
    "^Inspected target navigated or closed",
    "^Cannot find context with specified id",
    "^uniqueContextId not found",
    "^Could not find (object|node) with given id",
    "^No (frame|node|target|session) (for|with) given id",
    "^(Frame|Session) with (the )?given id",
  ].join("|"),
)

/** `Refused` is what Chromium would never do: as a rule, a mistake of ours. */
type DevToolsFailure = "Refused" | "Gone" | "TimedOut" | "Closed" | "Crashed" | "TooLarge"

export class DevToolsError extends Error {
  readonly method: string
  readonly failure: DevToolsFailure

  constructor(method: string, failure: DevToolsFailure, message: string) {
    super(message)
    this.name = "DevToolsError"
    this.method = method
    this.failure = failure
  }
}

/** Chromium may do it yet, or have lost it. */
export const isLate = (cause: unknown): boolean => cause instanceof DevToolsError && cause.failure === "TimedOut"

interface Waiting {
  readonly session: DevToolsSession
  readonly method: string
  readonly resolve: (result: unknown) => void
  readonly reject: (error: DevToolsError) => void
  timer?: NodeJS.Timeout
}

interface Message {
  readonly id?: number
  readonly method?: string
  readonly params?: unknown
  readonly result?: unknown
  readonly error?: { readonly message: string }
  readonly sessionId?: string
}

export interface SendOptions {
  /** Milliseconds; 0 waits as long as the session lives. */
  readonly timeout?: number | undefined
}

/** One end of the protocol: the browser itself (`id` undefined), a target, or a target below another. */
export class DevToolsSession {
  readonly id: string | undefined
  readonly #connection: DevTools
  /** The session that told of this one. */
  readonly #owner: DevToolsSession | undefined
  readonly #events = new Emitter<Record<string, unknown>>()
  readonly #closed = Promise.withResolvers<void>()
  isClosed = false
  /** The target's process ended, and it has no new one yet. */
  isCrashed = false

  constructor(connection: DevTools, id: string | undefined, owner?: DevToolsSession) {
    this.#connection = connection
    this.id = id
    this.#owner = owner
  }

  send<Name extends CommandName>(method: Name, params?: ParamsOf<Name>, options?: SendOptions): Promise<ResultOf<Name>>
  send<Result = unknown>(method: string, params?: object, options?: SendOptions): Promise<Result>
  send(method: string, params?: object, options?: SendOptions): Promise<unknown> {
    return this.#connection.request(this, method, params, options)
  }

  on<Name extends EventName>(method: Name, listener: (params: Events[Name][0]) => void): () => void
  on<Params = unknown>(method: string, listener: (params: Params) => void): () => void
  on(method: string, listener: (params: never) => void): () => void {
    return this.#events.on(method, listener as (params: unknown) => void)
  }

  /** Every event of this session, for clients that speak the protocol themselves. */
  onAny(listener: (event: { method: string; params: unknown }) => void): () => void {
    return this.#events.on("*", listener as (params: unknown) => void)
  }

  /** Settles when the target or the connection is gone. */
  get closed(): Promise<void> {
    return this.#closed.promise
  }

  /** Lets go of the target, which may have gone already. */
  async detach(): Promise<void> {
    if (this.isClosed) return
    await this.#owner?.send("Target.detachFromTarget", { sessionId: this.id }).catch(() => {})
  }

  receive(method: string, params: unknown): void {
    this.#events.emit(method, params)
    if (this.#events.hasListeners("*")) this.#events.emit("*", { method, params })
  }

  close(): void {
    if (this.isClosed) return
    this.isClosed = true
    this.#closed.resolve()
    this.#events.clear()
  }
}

/** The DevTools protocol over the pipe of a Chromium that was started with `PIPE_FLAG`. */
export class DevTools {
  readonly browser: DevToolsSession
  readonly #input: Readable
  readonly #output: Writable
  readonly #sessions = new Map<string, DevToolsSession>()
  readonly #waiting = new Map<number, Waiting>()
  /** Hears that Chromium told of something unasked, in whichever session. */
  onEvent: (() => void) | undefined
  #lastId = 0
  #partial: Array<Buffer> = []
  #arrived = 0
  #awaited = 0

  constructor(input: Readable, output: Writable) {
    this.browser = new DevToolsSession(this, undefined)
    this.#input = input
    this.#output = output
    input.on("data", (chunk: Buffer) => this.#read(chunk))
    input.on("close", () => this.close())
    input.on("error", () => this.close())
    output.on("error", () => this.close())
  }

  async attach(targetId: string): Promise<DevToolsSession> {
    const { sessionId } = await this.browser.send("Target.attachToTarget", { targetId, flatten: true })
    return this.session(sessionId)
  }

  /** The session of an id that Chromium announced, e.g. in `Target.attachedToTarget`. */
  session(id: string, owner = this.browser): DevToolsSession {
    const known = this.#sessions.get(id)
    if (known) return known
    const session = new DevToolsSession(this, id, owner)
    if (this.browser.isClosed) session.close()
    else this.#sessions.set(id, session)
    return session
  }

  request(session: DevToolsSession, method: string, params: object = {}, options: SendOptions = {}): Promise<unknown> {
    if (session.isClosed) return Promise.reject(new DevToolsError(method, "Closed", `${method}: the session is closed`))
    if (session.isCrashed && NEEDS_PROCESS.test(method))
      return Promise.reject(new DevToolsError(method, "Crashed", `${method}: the page has crashed`))
    const id = ++this.#lastId
    const message = writeMessage({ id, method, params, sessionId: session.id })
    if (message.length > MAX_MESSAGE_BYTES)
      return Promise.reject(new DevToolsError(method, "TooLarge", `${method}: the message is too large`))
    return new Promise((resolve, reject) => {
      const waiting: Waiting = { session, method, resolve, reject }
      this.#waiting.set(id, waiting)
      this.#limit(id, waiting, options.timeout)
      this.#write(message)
    })
  }

  /** What is sent in one go leaves together: each write to the pipe costs more than what it carries. */
  #write(message: Buffer): void {
    if (this.#output.writableCorked === 0) {
      this.#output.cork()
      process.nextTick(() => this.#output.uncork())
    }
    this.#output.write(message)
  }

  #limit(id: number, waiting: Waiting, timeout: number | undefined): void {
    if (timeout === 0) return
    const since = performance.now()
    const expire = () => {
      const waited = Math.ceil(performance.now() - since)
      const left = timeout === undefined ? onThisMachine(COMMAND_TIMEOUT_MS) - waited : 0
      if (left > 0) waiting.timer = setTimeout(expire, left)
      else this.#fail(id, "TimedOut", `${waiting.method}: no answer within ${waited} ms`)
    }
    waiting.timer = setTimeout(expire, timeout ?? COMMAND_TIMEOUT_MS)
  }

  /** Answers all callers that still wait; nothing arrives afterwards. */
  close(): void {
    for (const session of [...this.#sessions.values(), this.browser]) this.#end(session)
  }

  #read(chunk: Buffer): void {
    this.#partial.push(chunk)
    this.#arrived += chunk.length
    if (this.#arrived < this.#awaited) return
    let bytes = this.#partial.length === 1 ? chunk : Buffer.concat(this.#partial)
    let size = messageSize(bytes)
    const messages: Array<Buffer> = []
    while (size !== undefined && size <= bytes.length) {
      messages.push(bytes.subarray(0, size))
      bytes = bytes.subarray(size)
      size = messageSize(bytes)
    }
    this.#partial = bytes.length === 0 ? [] : [bytes]
    this.#arrived = bytes.length
    this.#awaited = size ?? Number.POSITIVE_INFINITY
    for (const message of messages) this.#decode(message)
    if (size !== undefined) return
    console.error("Chromium's pipe carries something that is no message")
    this.#input.destroy()
  }

  #decode(bytes: Buffer): void {
    let message: Message
    try {
      message = readMessage(bytes) as Message
    } catch (cause) {
      console.error("A message of Chromium's could not be read", cause)
      return
    }
    this.#receive(message)
  }

  #receive(message: Message): void {
    if (message.id !== undefined) {
      const refusal = message.error?.message
      if (refusal !== undefined) this.#fail(message.id, GONE.test(refusal) ? "Gone" : "Refused", refusal)
      else this.#take(message.id)?.resolve(message.result)
      return
    }
    if (message.method === undefined) return
    if (message.method === "Target.detachedFromTarget") {
      const { sessionId } = message.params as { sessionId: string }
      const gone = this.#sessions.get(sessionId)
      if (gone) this.#end(gone)
    }
    const session = message.sessionId === undefined ? this.browser : this.#sessions.get(message.sessionId)
    if (message.method === "Target.attachedToTarget")
      this.session((message.params as { sessionId: string }).sessionId, session)
    if (session && message.method === "Inspector.targetCrashed") this.#crash(session)
    if (session && message.method === "Inspector.targetReloadedAfterCrash") session.isCrashed = false
    session?.receive(message.method, message.params)
    this.onEvent?.()
  }

  #crash(session: DevToolsSession): void {
    session.isCrashed = true
    for (const [id, { session: asked, method }] of this.#waiting)
      if (asked === session && NEEDS_PROCESS.test(method)) this.#fail(id, "Crashed", `${method}: the page has crashed`)
  }

  #end(session: DevToolsSession): void {
    if (session.id !== undefined) this.#sessions.delete(session.id)
    session.close()
    for (const [id, waiting] of this.#waiting)
      if (waiting.session === session) this.#fail(id, "Closed", `${waiting.method}: the session is closed`)
  }

  #take(id: number): Waiting | undefined {
    const waiting = this.#waiting.get(id)
    this.#waiting.delete(id)
    clearTimeout(waiting?.timer)
    return waiting
  }

  #fail(id: number, failure: DevToolsFailure, message: string): void {
    const waiting = this.#take(id)
    waiting?.reject(new DevToolsError(waiting.method, failure, message))
  }
}
