/** Asks the main process to do something. */
export type Call = (name: string, args: ReadonlyArray<unknown>) => Promise<unknown>

type Callback = (value?: unknown) => void

let lastError: { readonly message: string } | undefined

/** `chrome.runtime.lastError` stands only while a callback runs. */
export const defineLastError = (runtime: object): void => {
  const native = Object.getOwnPropertyDescriptor(runtime, "lastError")
  const readNative = () => (native?.get ? native.get.call(runtime) : native?.value)
  Object.defineProperty(runtime, "lastError", {
    get: () => lastError ?? readNative(),
    configurable: true,
    enumerable: true,
  })
}

const fail = (callback: Callback, cause: unknown): void => {
  lastError = { message: cause instanceof Error ? cause.message : String(cause) }
  try {
    callback()
  } finally {
    lastError = undefined
  }
}

/** Extensions wait for a promise, or give a callback as the last argument. */
export const answering =
  (run: (...args: Array<never>) => Promise<unknown>) =>
  (...args: Array<unknown>): Promise<unknown> | undefined => {
    const callback = typeof args.at(-1) === "function" ? (args.pop() as Callback) : undefined
    const answer = run(...(args as Array<never>))
    if (callback === undefined) return answer
    answer.then(
      (value) => callback(value),
      (cause) => fail(callback, cause),
    )
    return undefined
  }
