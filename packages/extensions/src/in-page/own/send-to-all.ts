import type { Call } from "../calls.ts"
import { addressed, answeringMessage } from "../messages.ts"

type Send = (...args: ReadonlyArray<unknown>) => Promise<unknown>

/** What the first of them answers. Fails only when nobody heard it. */
const firstOf = async (asked: ReadonlyArray<Promise<unknown>>): Promise<unknown> => {
  const answered = asked.map(async (one) => {
    const answer = await one
    if (answer === undefined) throw new Error("No answer")
    return answer
  })
  return Promise.any([...answered, Promise.allSettled(answered).then(() => Promise.any(asked))]).catch(() => asked[0])
}

/** Chromium's own `sendMessage` doesn't reach the extension's pages in frames of web pages. `isFramed` tells whether any listens. */
export const sendToAll = (send: Send, call: Call, own: string, isFramed: () => Promise<boolean>): Send =>
  answeringMessage((...args: ReadonlyArray<unknown>) => {
    // At once: the document may close.
    const sent = send(...args)
    sent.catch(() => {})
    const framed = () => call("runtime.sendToFrames", [addressed(args, own).message])
    return isFramed().then((isHeard) => (isHeard ? firstOf([sent, framed()]) : sent))
  }) as Send
