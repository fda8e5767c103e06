import { type EventSource, type Listener, makeEvent } from "../shared/event.ts"
import { answering } from "./calls.ts"

/** As `answering`, for a message. That no listener answers is an error for callbacks alone. */
export const answeringMessage =
  (run: (...args: Array<never>) => Promise<unknown>) =>
  (...args: Array<unknown>): Promise<unknown> | undefined => {
    if (typeof args.at(-1) !== "function") return run(...(args as Array<never>))
    return answering(async (...rest: Array<never>) => {
      const answer = await run(...rest)
      if (answer === undefined) throw new Error("The message port closed before a response was received.")
      return answer
    })(...args)
  }

/** Settles with what a listener answers, at once or later; nothing when none of them wants to. */
export const deliver = (source: EventSource, message: unknown, sender: unknown): Promise<unknown> | undefined => {
  const answer = Promise.withResolvers<unknown>()
  let isAnswered = false
  const respond = (value?: unknown) => {
    isAnswered = true
    // An empty answer is one too.
    answer.resolve(value ?? null)
  }
  const results = source.fire([message, sender, respond])
  const promises = results.filter((result) => result instanceof Promise)
  for (const promise of promises)
    promise.then((value) => {
      if (value !== undefined) respond(value)
    }, answer.reject)
  // No other listener can answer any more.
  if (promises.length > 0 && !results.includes(true))
    void Promise.allSettled(promises).then(() => isAnswered || respond())
  return isAnswered || promises.length > 0 || results.includes(true) ? answer.promise : undefined
}

/** What fails in an event of Chromium's own shows in no console that we hear. */
const tellingFailures =
  (listener: Listener): Listener =>
  (...args) => {
    try {
      return listener(...args)
    } catch (cause) {
      console.error("Error in event handler:", cause)
      throw cause
    }
  }

/** An event of Chromium's own that the main process can fire too. */
export const shared = (
  native: { addListener: (listener: never) => void; removeListener: (listener: never) => void },
  heard: () => void,
): EventSource => {
  const source = makeEvent(heard)
  const { event } = source
  const natives = new Map<Listener, Listener>()
  return {
    ...source,
    event: {
      ...event,
      addListener: (listener) => {
        if (!natives.has(listener)) {
          const telling = tellingFailures(listener)
          natives.set(listener, telling)
          native.addListener(telling as never)
        }
        event.addListener(listener)
      },
      removeListener: (listener) => {
        native.removeListener(natives.get(listener) as never)
        natives.delete(listener)
        event.removeListener(listener)
      },
    },
  }
}

export interface Addressed {
  /** Another extension. */
  readonly to: string | undefined
  readonly message: unknown
}

/** `sendMessage` takes an id before the message, and options after it, if it likes. */
export const addressed = (args: ReadonlyArray<unknown>, own: string): Addressed => {
  const [first, second] = args
  const hasId = args.length > 1 && (first === null || first === undefined || /^[a-p]{32}$/.test(String(first)))
  if (!hasId) return { to: undefined, message: first }
  return { to: typeof first === "string" && first !== own ? first : undefined, message: second }
}
