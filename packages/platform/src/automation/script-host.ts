import { randomUUID } from "node:crypto"
import type { Protocol } from "devtools-protocol"
import type { DevTools, DevToolsSession } from "../devtools.ts"
import type { RequestAnswer } from "../page/navigation/interception.ts"
import type { NativePage } from "../page/page.ts"
import type { Pages } from "../page/pages.ts"
import { callOf, type DocumentScript, functionOf } from "../script-call.ts"
import { readJson, writeJson } from "../shared/bytes-in-json.ts"
import type { Answer, Call } from "../shared/script-call-records.ts"
import { HOST_SCRIPT } from "./document-scripts.ts"

interface ScriptHostOptions {
  /** Answers what scripts ask through `__vesk.call`. */
  readonly call: (tag: unknown, payload: unknown) => Promise<unknown>
  readonly onConsole: (message: { readonly level: string; readonly message: string }) => void
}

/** The script came to an end, but to nothing that JSON can hold. */
export class UntoldResult extends Error {}

const BINDING = "ferruneSend"
/** What the script has left in its document. */
const INSTALLED: DocumentScript<Pick<typeof globalThis, "veskAnswer">> = "globalThis"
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
        functionDeclaration: functionOf(HOST_SCRIPT, "settle"),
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
    // Frames that a script makes have the way out too, and may send anything.
    this.#session.on("Runtime.bindingCalled", ({ payload, executionContextId }) => {
      if (executionContextId === this.#world.id) void this.#answer(readJson(payload) as Call, call)
    })
    await this.#session.send("Runtime.addBinding", { name: BINDING })
    await this.#evaluate({ expression: callOf(HOST_SCRIPT, "install") })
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
    await this.#evaluate({ expression: callOf(INSTALLED, "veskAnswer", id, writeJson(answer)) }).catch(() => {})
  }
}
