/**
 * Offers page scripts a `sendMessage` and a `connect` that travel as JSON in custom events on the
 * document. Requests go out under the shared event name with the first id in front, and replies
 * come back under a name that joins the two. One counter numbers messages and ports alike, and
 * `hearers` leads each reply to whoever waits for that number. Calls to an id outside the list go
 * to the runtime that was there before, if there was one.
 */
type Callback = (value?: unknown) => void
type Runtime = Record<string, unknown>
type Told = readonly [id: number, kind: string, value?: unknown]

const makeEvent = () => {
  const listeners = new Set<(...args: ReadonlyArray<unknown>) => void>()
  return {
    fire: (...args: ReadonlyArray<unknown>) => {
      for (const listener of listeners) listener(...args)
    },
    event: {
      addListener: (listener: () => void) => void listeners.add(listener),
      removeListener: (listener: () => void) => void listeners.delete(listener),
      hasListener: (listener: () => void) => listeners.has(listener),
      hasListeners: () => listeners.size > 0,
    },
  }
}

/** Gives `chrome.runtime` in a page's own world what reaches the extension. */
export const offerMessaging = (event: string, ids: ReadonlyArray<string>): void => {
  const page = globalThis as unknown as { chrome?: { runtime?: Runtime } }
  page.chrome ??= {}
  const { chrome } = page
  const before = chrome.runtime
  const hearers = new Map<number, (kind: string, value: unknown) => void>()
  let last = 0
  let error: { readonly message: string } | undefined

  document.addEventListener(`${event} ${ids[0]}`, (told) => {
    const [id, kind, value] = JSON.parse((told as CustomEvent<string>).detail) as Told
    // A reply whose number has no hearer any longer, such as one to a closed port, is dropped.
    hearers.get(id)?.(kind, value)
  })
  const tell = (...details: ReadonlyArray<unknown>) =>
    document.dispatchEvent(new CustomEvent(event, { detail: JSON.stringify([ids[0], ...details]) }))

  const ask = (message: unknown) =>
    new Promise<unknown>((resolve, reject) => {
      const id = ++last
      hearers.set(id, (kind, value) => {
        // The hearer goes before it settles anything, so a message takes one reply at most.
        hearers.delete(id)
        if (kind === "answer") resolve(value)
        else reject(new Error(String(value)))
      })
      tell(id, "message", message)
    })

  const sendMessage = (to: string, message: unknown, ...rest: ReadonlyArray<unknown>): unknown => {
    if (!ids.includes(to) && before) return (before.sendMessage as typeof sendMessage)(to, message, ...rest)
    // Options may stand before the callback, so the first function among the remaining arguments
    // is taken.
    const callback = rest.find((one) => typeof one === "function") as Callback | undefined
    const answer = ids.includes(to)
      ? ask(message)
      : Promise.reject(new Error("Could not establish connection. Receiving end does not exist."))
    if (callback === undefined) return answer
    answer.then(callback, (cause: Error) => {
      // `lastError` holds the failure just while the callback runs, and is cleared even if that
      // throws.
      error = { message: cause.message }
      try {
        callback()
      } finally {
        error = undefined
      }
    })
    return undefined
  }

  const connect = (to: string, options: { name?: string } = {}): unknown => {
    if (!ids.includes(to) && before) return (before.connect as typeof connect)(to, options)
    const id = ++last
    const name = options.name ?? ""
    const [messages, ends] = [makeEvent(), makeEvent()]
    const port = {
      name,
      onMessage: messages.event,
      onDisconnect: ends.event,
      postMessage: (message: unknown) => {
        // An entry in `hearers` is what makes a port open.
        if (!hearers.has(id)) throw new Error("Attempting to use a disconnected port object")
        tell(id, "post", message)
      },
      disconnect: () => {
        // Deleting succeeds once, so a second call sends nothing.
        if (hearers.delete(id)) tell(id, "close")
      },
    }
    hearers.set(id, (kind, value) => {
      if (kind === "post") return messages.fire(value, port)
      // The port counts as closed before its listeners hear of it.
      hearers.delete(id)
      ends.fire(port)
    })
    // With nobody to connect to, the port closes from a timer, which leaves the caller time to add
    // its `onDisconnect` listener.
    if (ids.includes(to)) tell(id, "connect", name)
    else setTimeout(() => hearers.get(id)?.("close", undefined))
    return port
  }

  const runtime = { ...before, sendMessage, connect }
  // A getter is needed because the spread above copied only the value of that moment.
  Object.defineProperty(runtime, "lastError", { get: () => error ?? before?.lastError, enumerable: true })
  Object.defineProperty(chrome, "runtime", { value: runtime, configurable: true, enumerable: true, writable: true })
}
