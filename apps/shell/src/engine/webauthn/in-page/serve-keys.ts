import { credentialOf, type KeyRecord } from "./credentials.ts"
import { createRequest, getRequest } from "./requests.ts"

type Native = (...args: ReadonlyArray<unknown>) => unknown

/** Asks the main process and ends with its answer; the empty text cancels what was asked before. */
type Send = (request: string) => Promise<string>

/** Puts our function in the place of a method; it gets the method, the object and the arguments. */
export type Replace = (
  holder: object,
  name: string,
  run: (native: Native, self: unknown, args: ReadonlyArray<unknown>) => unknown,
) => void

const LONGEST_WAIT_MS = 120_000

const isServed = (): boolean =>
  window === window.top &&
  isSecureContext &&
  location.protocol === "https:" &&
  Boolean(globalThis.PublicKeyCredential && globalThis.CredentialsContainer)

const refuse = (message: string, name = "NotAllowedError"): never => {
  throw new DOMException(message, name)
}

const readAnswer = (answer: string): KeyRecord | "native" => {
  const read = answer === "" ? null : JSON.parse(answer)
  if (read === "excluded") refuse("This key is already registered.", "InvalidStateError")
  return read ?? refuse("Security key request cancelled.")
}

/** One request at a time. */
const askingWith = (send: Send) => {
  let isAsking = false
  return async (request: object, signal?: AbortSignal, timeout = 0): Promise<string> => {
    signal?.throwIfAborted()
    if (isAsking) refuse("A request is already in progress.")
    isAsking = true
    const cancel = () => void send("").catch(() => {})
    signal?.addEventListener("abort", cancel, { once: true })
    const timer = timeout > 0 ? setTimeout(cancel, Math.min(timeout, LONGEST_WAIT_MS)) : undefined
    try {
      const answer = await send(JSON.stringify(request))
      signal?.throwIfAborted()
      return answer
    } finally {
      isAsking = false
      clearTimeout(timer)
      signal?.removeEventListener("abort", cancel)
    }
  }
}

/**
 * Has a page's requests for credentials served by USB security keys, where those can; everything else goes on to the engine.
 */
export const serveKeys = (send: Send, replace: Replace): void => {
  if (!isServed()) return
  const ask = askingWith(send)
  const serve = <Options extends CredentialRequestOptions | CredentialCreationOptions>(
    name: "get" | "create",
    requestOf: (options: Options) => object | undefined,
  ) =>
    replace(CredentialsContainer.prototype, name, async (native, self, args) => {
      const options = (args[0] ?? {}) as Options
      const request = requestOf(options)
      if (request === undefined) return Reflect.apply(native, self, args)
      const answer = readAnswer(await ask(request, options.signal, options.publicKey?.timeout))
      return answer === "native" ? Reflect.apply(native, self, args) : credentialOf(answer)
    })
  serve("get", getRequest)
  serve("create", createRequest)
}
