/** Asks the main process to do something. */
export type Call = (name: string, args: ReadonlyArray<unknown>) => Promise<unknown>

type Callback = (value?: unknown) => void

/** `chrome.runtime`, as the extension sees it. */
let shownRuntime: { lastError?: unknown } = {}

export const showErrorsIn = (runtime: object): void => {
  shownRuntime = runtime
}

/** `lastError` stands there only while `run` does. Chromium does the same, and takes away whatever else has that name. */
export const runFailed = (cause: unknown, run: () => void): void => {
  const message = cause instanceof Error ? cause.message : String(cause)
  let isRead = false
  const get = () => {
    isRead = true
    return { message }
  }
  Object.defineProperty(shownRuntime, "lastError", { get, configurable: true, enumerable: true })
  try {
    run()
  } finally {
    delete shownRuntime.lastError
    if (!isRead) console.error(`Unchecked runtime.lastError: ${message}`)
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
      (value) => (value === undefined ? callback() : callback(value)),
      (cause) => runFailed(cause, callback),
    )
    return undefined
  }
