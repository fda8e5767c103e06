import { randomUUID } from "node:crypto"
import type { Protocol } from "devtools-protocol"
import type { DevTools, DevToolsSession } from "../devtools.ts"
import type { RequestAnswer } from "../page/navigation/interception.ts"
import type { NativePage } from "../page/page.ts"
import type { Pages } from "../page/pages.ts"
import { readJson, writeJson } from "./bytes-in-json.ts"

export interface ScriptHostOptions {
  /** Answers what scripts ask through `__vesk.call`. */
  readonly call: (tag: unknown, payload: unknown) => Promise<unknown>
  readonly onConsole: (message: { readonly level: string; readonly message: string }) => void
}

interface Call {
  readonly id: number
  readonly tag: unknown
  readonly payload: unknown
}

interface Answer {
  readonly value?: unknown
  readonly error?: string
  /** Why there is a result that can't be told. */
  readonly untold?: string
}

/** The script came to an end, but to nothing that JSON can hold. */
export class UntoldResult extends Error {}

const BINDING = "ferruneSend"
const PARTITION = `vesk-code-${randomUUID()}`
/** Hints and calls between browsers reach hosts that no content policy keeps a document from. */
const POLICY = {
  "content-security-policy": [
    "default-src data: blob:",
    "script-src data: blob: 'unsafe-eval'",
    "style-src data: blob: 'unsafe-inline'",
    "form-action 'none'",
    "sandbox allow-scripts",
  ].join("; "),
  "connection-allowlist": "()",
  "x-dns-prefetch-control": "off",
}
const SEALED_DOCUMENT: RequestAnswer = {
  _tag: "Fulfill",
  status: 200,
  headers: { "content-type": "text/html; charset=utf-8", ...POLICY },
  body: "<!doctype html>",
}

declare global {
  var veskAnswer: (id: number, answer: string) => void
}

/** Runs in the document before any script; the two helpers come with it as text. */
const install = (write: typeof writeJson, read: typeof readJson): void => {
  const send = globalThis.ferruneSend
  delete globalThis.ferruneSend
  const waiting = new Map<number, PromiseWithResolvers<unknown>>()
  let lastId = 0
  const call = (tag: unknown, payload: unknown): Promise<unknown> => {
    const id = ++lastId
    const answer = Promise.withResolvers<unknown>()
    waiting.set(id, answer)
    send?.(write({ id, tag, payload }))
    return answer.promise
  }
  const answer = (id: number, text: string): void => {
    const { value, error } = read(text) as Answer
    const asked = waiting.get(id)
    waiting.delete(id)
    if (error === undefined) asked?.resolve(value)
    else asked?.reject(new Error(error))
  }
  Object.defineProperties(globalThis, { __vesk: { value: Object.freeze({ call }) }, veskAnswer: { value: answer } })
}

/** Gives what a script came to; a failure comes back as its message alone. */
const settle = async (value: unknown, write: typeof writeJson): Promise<string> => {
  const textOf = (cause: unknown) => (cause instanceof Error ? cause.message : String(cause))
  let isDone = false
  try {
    const result = await value
    isDone = true
    return write({ value: result })
  } catch (cause) {
    return write({ [isDone ? "untold" : "error"]: textOf(cause) })
  }
}

const textOf = ({ value, description, type }: Protocol.Runtime.RemoteObject): string =>
  typeof value === "string" ? value : (description ?? (value === undefined ? type : JSON.stringify(value)))

/** Its number may be that of another world once a script has left the document, which nothing seals any more. */
type World = Pick<Protocol.Runtime.ExecutionContextDescription, "id" | "uniqueId">

/** The world of the document's own scripts. */
const worldOf = async (session: DevToolsSession, frameId: string): Promise<World> => {
  const worlds: Array<Protocol.Runtime.ExecutionContextDescription> = []
  const stop = session.on("Runtime.executionContextCreated", ({ context }) => worlds.push(context))
  await session.send("Runtime.enable")
  stop()
  const own = worlds.find(({ auxData }) => auxData?.isDefault && auxData.frameId === frameId)
  if (own === undefined) throw new Error("The document of a script host has no world")
  return own
}

/** A document for scripts of others: out of reach of the network, of pages and of the disk. */
export class ScriptHost {
  readonly #page: NativePage
  readonly #session: DevToolsSession
  readonly #world: World

  private constructor(page: NativePage, session: DevToolsSession, world: World) {
    this.#page = page
    this.#session = session
    this.#world = world
  }

  static async open(pages: Pages, devtools: DevTools, options: ScriptHostOptions): Promise<ScriptHost> {
    const page = pages.create(PARTITION)
    page.handlers = { openWindow: () => "Deny", navigate: () => "Deny" }
    page.setThrottled(false)
    // Documents of one site would share a process, and one endless script would hold them all.
    const address = `https://${randomUUID()}.invalid/`
    const stopServing = pages.interception.add(({ url, frameId }) =>
      url === address && frameId === page.frame?.targetId ? SEALED_DOCUMENT : undefined,
    )
    try {
      await page.load(address)
      if (page.frame === undefined) throw new Error("The page of a script host did not open")
      const { targetId } = page.frame
      const session = await devtools.attach(targetId)
      const host = new ScriptHost(page, session, await worldOf(session, targetId))
      await host.#install(options)
      return host
    } catch (cause) {
      page.view.destroy()
      throw cause
    } finally {
      stopServing()
    }
  }

  get id(): number {
    return this.#page.id
  }

  get isClosed(): boolean {
    return this.#session.isClosed
  }

  /** Settles when the host was closed or its process ended. */
  get closed(): Promise<void> {
    return this.#session.closed
  }

  /** Gives the value of the code's last statement, or what that promises; byte arrays in it stay byte arrays. */
  async run(expression: string): Promise<unknown> {
    const ran = await this.#evaluate({ expression })
    const settling = this.#session.send(
      "Runtime.callFunctionOn",
      {
        functionDeclaration: `(value) => (${settle})(value, ${writeJson})`,
        arguments: [ran],
        uniqueContextId: this.#world.uniqueId,
        awaitPromise: true,
        returnByValue: true,
      },
      { timeout: 0 },
    )
    const { result } = await settling.catch((cause: unknown) => {
      throw new Error("The script's document is gone: it can't be left for another address", { cause })
    })
    const { value, error, untold } = readJson(result.value as string) as Answer
    if (untold !== undefined) throw new UntoldResult(untold)
    if (error !== undefined) throw new Error(error)
    return value
  }

  /** Ends whatever still runs. */
  close(): void {
    this.#page.view.destroy()
  }

  async #install({ call, onConsole }: ScriptHostOptions): Promise<void> {
    this.#session.on("Runtime.consoleAPICalled", ({ type, args }) =>
      onConsole({ level: type, message: args.map(textOf).join(" ") }),
    )
    // Frames that a script makes have the way out too, with nobody to keep to its form.
    this.#session.on("Runtime.bindingCalled", ({ payload, executionContextId }) => {
      if (executionContextId === this.#world.id) void this.#answer(readJson(payload) as Call, call)
    })
    await this.#session.send("Runtime.addBinding", { name: BINDING })
    await this.#evaluate({ expression: `(${install})(${writeJson}, ${readJson})` })
  }

  async #evaluate(params: Protocol.Runtime.EvaluateRequest): Promise<Protocol.Runtime.RemoteObject> {
    const { result, exceptionDetails } = await this.#session.send(
      "Runtime.evaluate",
      { uniqueContextId: this.#world.uniqueId, userGesture: true, ...params },
      { timeout: 0 },
    )
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result
  }

  async #answer({ id, tag, payload }: Call, call: ScriptHostOptions["call"]): Promise<void> {
    const answer = await call(tag, payload).then(
      (value) => ({ value }),
      (cause: unknown) => ({ error: cause instanceof Error ? cause.message : String(cause) }),
    )
    await this.#evaluate({ expression: `veskAnswer(${id}, ${JSON.stringify(writeJson(answer))})` }).catch(() => {})
  }
}
