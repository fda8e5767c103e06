import { type EventSource, type Listener, makeEvent } from "../shared/event.ts"
import { answering, type Call } from "./calls.ts"
import type { makePorts, Port } from "./ports.ts"
import { isActive } from "./user-gesture.ts"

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
const telling =
  (listener: Listener, prepare: Listener): Listener =>
  (...args) => {
    prepare(...args)
    try {
      return listener(...args)
    } catch (cause) {
      console.error("Error in event handler:", cause)
      throw cause
    }
  }

/** An event of Chromium's own that the main process can fire too. What comes from Chromium is prepared before any listener has it. */
export const shared = (
  native: { addListener: (listener: never) => void; removeListener: (listener: never) => void },
  heard: () => void,
  prepare: Listener,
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
          const own = telling(listener, prepare)
          natives.set(listener, own)
          native.addListener(own as never)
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

interface Addressed {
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

type Ports = ReturnType<typeof makePorts>

/** What speaks to the extension and to others by way of the main process, which tells them who it is. */
export const makeSpeaking = (own: string, call: Call, ports: Ports) => ({
  sendMessage: answeringMessage((...args: ReadonlyArray<unknown>) => {
    const { to, message } = addressed(args, own)
    return to === undefined
      ? call("runtime.sendMessage", [message, isActive()])
      : call("runtime.sendToOther", [to, message])
  }),
  connect: (first?: unknown, second?: unknown): Port => {
    const { name = "" } = ((typeof first === "string" ? second : first) ?? {}) as { name?: string }
    return typeof first === "string" && first !== own
      ? ports.connect("runtime.connectToOther", name, [first])
      : ports.connect("runtime.connect", name, [])
  },
})
