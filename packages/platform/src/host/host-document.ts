import type { Protocol } from "devtools-protocol"
import type { DevTools, DevToolsSession, SendOptions } from "../devtools.ts"
import { Emitter } from "../emitter.ts"
import type { DocumentScript } from "../script-call.ts"
import type { HostEvents, KeyboardOwner } from "../shared/host-events.ts"
import type { Placement } from "../shared/host-requests.ts"
import { HOST_DOCUMENT } from "../shared/manifest.ts"
import type { HostArgs, HostFunctionName, HostResult, PlainFunctionName } from "./host-functions.ts"
import { HOST_SCRIPT } from "./host-script.ts"

const BINDING = "ferruneSend"
const OPENS_WITHIN_MS = 60_000

/** Chromium shows an error in the window instead: the connection to our files ended while this one was on its way. */
export class LostDocument extends Error {}

/** The document comes without a script: one that is given through the pipe runs sooner than a fetched one. */
const START = `if (window === top && location.pathname === "${HOST_DOCUMENT}") {
  const start = () => {${HOST_SCRIPT}}
  if (document.readyState === "loading") document.addEventListener("readystatechange", start, { once: true })
  else start()
}
else if (window === top && location.protocol === "chrome-error:") ${BINDING}('["lost"]')`

/** The main process's side of the document that fills one window and stacks its views. */
export class HostDocument {
  readonly session: DevToolsSession
  readonly targetId: string
  readonly #events = new Emitter<HostEvents>()
  readonly #devtools: DevTools
  readonly #dispatcher: string
  readonly #placements = new Map<number, Placement>()
  #focus: KeyboardOwner | undefined

  private constructor(
    devtools: DevTools,
    session: DevToolsSession,
    targetId: string,
    contextId: number,
    dispatcher: string,
  ) {
    this.#devtools = devtools
    this.session = session
    this.targetId = targetId
    this.#dispatcher = dispatcher
    session.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      if (name !== BINDING || executionContextId !== contextId) return
      const [event, value] = JSON.parse(payload) as [keyof HostEvents, never]
      this.#events.emit(event, value)
    })
  }

  /** Opens the document in a new window's target. `prepare` runs before it holds any view. */
  static async open(
    devtools: DevTools,
    targetId: string,
    prepare?: (session: DevToolsSession) => Promise<unknown>,
  ): Promise<HostDocument> {
    const session = await devtools.attach(targetId)
    const opened = HostDocument.#whenOpen(session)
    opened.catch(() => {})
    const prepared = prepare?.(session)
    prepared?.catch(() => {})
    const [, , , , { identifier }] = await Promise.all([
      // Until its script hears them, the keys of a window that was given the keyboard would be Chromium's.
      session.send("Input.setIgnoreInputEvents", { ignore: true }),
      session.send("Page.enable"),
      session.send("Runtime.enable"),
      session.send("Runtime.addBinding", { name: BINDING }),
      session.send("Page.addScriptToEvaluateOnNewDocument", { source: START, runImmediately: true }),
    ])
    const contextId = await opened
    const [dispatcher] = await Promise.all([
      HostDocument.#takeDispatcher(session, contextId),
      session.send("Page.removeScriptToEvaluateOnNewDocument", { identifier }),
      session.send("Input.setIgnoreInputEvents", { ignore: false }),
      prepared,
    ])
    return new HostDocument(devtools, session, targetId, contextId, dispatcher)
  }

  /** Runs a function that the host document registered and gives its result. */
  call<Name extends PlainFunctionName>(name: Name): Promise<HostResult<Name>>
  call<Name extends HostFunctionName>(
    name: Name,
    args: HostArgs<Name>,
    options?: SendOptions,
  ): Promise<HostResult<Name>>
  async call(name: string, args?: unknown, options?: SendOptions): Promise<unknown> {
    return (await this.#run(name, args, true, options)).value
  }

  /** Calls a function with what the module of a script exports. */
  async hand<Name extends HostFunctionName>(name: Name, script: DocumentScript<HostArgs<Name>>): Promise<void> {
    const { exceptionDetails } = await this.session.send("Runtime.callFunctionOn", {
      objectId: this.#dispatcher,
      functionDeclaration: `function () { this(${JSON.stringify(name)}, ${script}) }`,
    })
    if (exceptionDetails) throw new Error(describe(exceptionDetails))
  }

  /** Like `call` for what can't leave the document: gives the protocol's handle to it, or nothing. */
  async reach<Name extends HostFunctionName>(
    name: Name,
    args: HostArgs<Name>,
    options?: SendOptions,
  ): Promise<string | undefined> {
    return (await this.#run(name, args, false, options)).objectId
  }

  /** Like `call` for what has no answer; a window that closes meanwhile is no failure. */
  tell(name: PlainFunctionName): void
  tell<Name extends HostFunctionName>(name: Name, args: HostArgs<Name>): void
  tell(name: string, args?: unknown): void {
    this.#run(name, args, true).catch((cause: unknown) => {
      if (!this.isClosed) console.error(`${name} failed in the host document`, cause)
    })
  }

  /** Changes how views lie; what changes in one go is sent together. */
  place(change: Placement): void {
    if (this.#placements.size === 0) queueMicrotask(() => this.#flushPlacements())
    this.#placements.set(change.id, { ...this.#placements.get(change.id), ...change })
  }

  /**
   * Like `tell` for giving the keyboard: of what is asked in one go only the last counts. A page takes the keyboard late,
   * and would take it from the view that got it next.
   */
  giveKeyboard(owner: KeyboardOwner): void {
    this.#focus = owner
    queueMicrotask(() => {
      if (this.#focus !== owner) return
      if ("frame" in owner) this.tell("pages.focus", owner)
      else this.tell("views.focus", owner)
      this.#events.emit("keyboard.given", owner)
    })
  }

  /** The view is hidden first: an element may take long to go, and others are in its place already. */
  removeView(id: number): void {
    if (this.isClosed) return
    this.place({ id, visible: false })
    this.tell("views.remove", { id })
  }

  /** Opens Chromium's developer tools for the window's own documents. */
  openDevTools(): void {
    this.#devtools.browser.send("Target.openDevTools", { targetId: this.targetId }).catch((cause: unknown) => {
      if (!this.isClosed) console.error("The developer tools did not open", cause)
    })
  }

  get isClosed(): boolean {
    return this.session.isClosed || this.session.isCrashed
  }

  on<Name extends keyof HostEvents>(name: Name, listener: (payload: HostEvents[Name]) => void): () => void {
    return this.#events.on(name, listener)
  }

  async #run(
    name: string,
    args: unknown,
    returnByValue: boolean,
    options?: SendOptions,
  ): Promise<Protocol.Runtime.RemoteObject> {
    // What was placed before comes first: a view that is still hidden can't take the keyboard.
    this.#flushPlacements()
    const { result, exceptionDetails } = await this.session.send(
      "Runtime.callFunctionOn",
      {
        objectId: this.#dispatcher,
        functionDeclaration: "function (name, args) { return this(name, args) }",
        arguments: [{ value: name }, { value: args }],
        awaitPromise: true,
        returnByValue,
        userGesture: true,
      },
      options,
    )
    if (exceptionDetails) throw new Error(describe(exceptionDetails))
    return result
  }

  #flushPlacements(): void {
    const changes = [...this.#placements.values()]
    this.#placements.clear()
    if (changes.length > 0) this.tell("views.place", changes)
  }

  static #whenOpen(session: DevToolsSession): Promise<number> {
    return new Promise((resolve, reject) => {
      const stop = session.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
        if (name === BINDING && payload === '["lost"]') reject(new LostDocument("The host document was lost"))
        if (name !== BINDING || payload !== '["open"]') return
        stop()
        resolve(executionContextId)
      })
      void session.closed.then(() => reject(new Error("The window closed while it opened")))
      setTimeout(() => reject(new Error("The host document never opened")), OPENS_WITHIN_MS).unref()
    })
  }

  static async #takeDispatcher(session: DevToolsSession, contextId: number): Promise<string> {
    const { result } = await session.send("Runtime.evaluate", {
      expression: "(() => { const call = globalThis.ferruneCall; delete globalThis.ferruneCall; return call })()",
      contextId,
    })
    if (result.objectId === undefined) throw new Error("The host document did not open")
    return result.objectId
  }
}

const describe = ({ exception, text }: Protocol.Runtime.ExceptionDetails): string => exception?.description ?? text
