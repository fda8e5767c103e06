import { randomUUID } from "node:crypto"
import type { Protocol } from "devtools-protocol"
import type { DevTools, DevToolsSession } from "../devtools.ts"
import type { RequestAnswer } from "../page/interception.ts"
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
}

const BINDING = "ferruneSend"
const PARTITION = `vesk-code-${randomUUID()}`
const ADDRESS = "https://script-host.invalid/"
/** Its policy holds for its workers too. */
const SEALED_DOCUMENT: RequestAnswer = {
  _tag: "Fulfill",
  status: 200,
  headers: {
    "content-type": "text/html",
    "content-security-policy": "default-src 'none'; worker-src blob:; sandbox allow-scripts",
  },
  body: "<!doctype html>",
}

const START_WORKER = `new Promise((resolve) => {
  globalThis.worker = new Worker(URL.createObjectURL(new Blob(["postMessage(0)"], { type: "text/javascript" })))
  worker.onmessage = worker.onerror = () => resolve()
})`

declare global {
  var veskAnswer: (id: number, answer: string) => void
}

/** Runs in the worker before any script; the two helpers come with it as text. */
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

/** Runs around each script; a failure comes back as its message alone. */
const settle = async (run: () => Promise<unknown>, write: typeof writeJson): Promise<string> => {
  try {
    return write({ value: await run() })
  } catch (cause) {
    return write({ error: cause instanceof Error ? cause.message : String(cause) })
  }
}

const textOf = ({ value, description, type }: Protocol.Runtime.RemoteObject): string =>
  typeof value === "string" ? value : (description ?? (value === undefined ? type : JSON.stringify(value)))

/** Over a connection of its own: the page's lets go of every worker. */
const openWorker = async (devtools: DevTools, targetId: string): Promise<DevToolsSession> => {
  const page = await devtools.attach(targetId)
  let worker: DevToolsSession | undefined
  page.on("Target.attachedToTarget", ({ sessionId }) => {
    worker = devtools.session(sessionId)
  })
  await page.send("Runtime.evaluate", { expression: START_WORKER, awaitPromise: true })
  await page.send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: false, flatten: true })
  if (worker === undefined) throw new Error("The worker of a script host did not start")
  return worker
}

/**
 * A place for scripts of others: out of reach of the network, of pages and of the disk. They run in a worker, since
 * documents have ways to the network that no policy closes.
 */
export class ScriptHost {
  readonly #page: NativePage
  readonly #session: DevToolsSession

  private constructor(page: NativePage, session: DevToolsSession) {
    this.#page = page
    this.#session = session
  }

  static async open(pages: Pages, devtools: DevTools, options: ScriptHostOptions): Promise<ScriptHost> {
    const page = pages.create(PARTITION)
    page.handlers = { openWindow: () => "Deny" }
    const stopServing = pages.interception.add(({ url, frameId }) =>
      url === ADDRESS && frameId === page.frame?.targetId ? SEALED_DOCUMENT : undefined,
    )
    try {
      await page.load(ADDRESS)
      if (page.frame === undefined) throw new Error("The page of a script host did not open")
      const host = new ScriptHost(page, await openWorker(devtools, page.frame.targetId))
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

  /** Gives what the code promises; byte arrays in it stay byte arrays. */
  async run(code: string): Promise<unknown> {
    const expression = `(${settle})(async () => (${code}\n), ${writeJson})`
    const { result, exceptionDetails } = await this.#session.send(
      "Runtime.evaluate",
      { expression, awaitPromise: true, returnByValue: true },
      { timeout: 0 },
    )
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    const { value, error } = readJson(result.value as string) as Answer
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
    this.#session.on("Runtime.bindingCalled", ({ payload }) => void this.#answer(readJson(payload) as Call, call))
    await this.#session.send("Runtime.enable")
    await this.#session.send("Runtime.addBinding", { name: BINDING })
    await this.#session.send("Runtime.evaluate", { expression: `(${install})(${writeJson}, ${readJson})` })
  }

  async #answer({ id, tag, payload }: Call, call: ScriptHostOptions["call"]): Promise<void> {
    const answer = await call(tag, payload).then(
      (value) => ({ value }),
      (cause: unknown) => ({ error: cause instanceof Error ? cause.message : String(cause) }),
    )
    const expression = `veskAnswer(${id}, ${JSON.stringify(writeJson(answer))})`
    await this.#session.send("Runtime.evaluate", { expression }).catch(() => {})
  }
}
