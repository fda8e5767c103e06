/*
 * Lets scripts in a page ask for something outside it and await the answer, and puts a script's
 * own result into text. `install` takes `ferruneSend` off the global object and keeps it for
 * `call`, whose promises wait by id until `veskAnswer` settles them.
 */
import { readJson, writeJson } from "../../shared/bytes-in-json.ts"
import type { Answer, Call } from "../../shared/script-call-records.ts"

declare global {
  var veskAnswer: (id: number, answer: string) => void
}

/** Has to run before any other script. */
export const install = (): void => {
  const send = globalThis.ferruneSend
  delete globalThis.ferruneSend
  const waiting = new Map<number, PromiseWithResolvers<unknown>>()
  let lastId = 0
  const call = (tag: unknown, payload: unknown): Promise<unknown> => {
    const id = ++lastId
    const answer = Promise.withResolvers<unknown>()
    waiting.set(id, answer)
    send?.(writeJson({ id, tag, payload } satisfies Call))
    return answer.promise
  }
  const answer: typeof veskAnswer = (id, text) => {
    const { value, error } = readJson(text) as Answer
    const asked = waiting.get(id)
    // A second answer with the same id then finds nothing to settle.
    waiting.delete(id)
    if (error === undefined) asked?.resolve(value)
    else asked?.reject(new Error(error))
  }
  Object.defineProperties(globalThis, { __vesk: { value: Object.freeze({ call }) }, veskAnswer: { value: answer } })
}

const messageOf = (cause: unknown): string => (cause instanceof Error ? cause.message : String(cause))

/** Gives what a script came to, an `Answer`; a failure comes back as its message alone. */
export const settle = async (value: unknown): Promise<string> => {
  let isDone = false
  try {
    const result = await value
    isDone = true
    return writeJson({ value: result } satisfies Answer)
  } catch (cause) {
    // A rejected `value` comes back as `error`; one that arrived but couldn't be written as JSON
    // comes back as `untold`.
    return writeJson({ [isDone ? "untold" : "error"]: messageOf(cause) } satisfies Answer)
  }
}
