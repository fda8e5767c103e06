/*
 * Builds a two-way channel out of global functions: messages leave as JSON text through
 * `ferruneSend`, and come in through `ferruneReceive` or `ferruneUnpack`. Incoming ones go to the
 * listeners of their channel, and those on "answer" also settle the promise that `invoke` stored
 * under the same id. Unpacking is asynchronous, so a promise chain keeps the order of arrival.
 */
import type { Answer, DocumentMessage, Port } from "../shared/port.ts"

declare global {
  var ferruneReceive: (channel: string, payload: unknown) => void
  /** The same for a payload whose JSON text is packed: deflated, in base64. */
  var ferruneUnpack: (channel: string, packed: string) => void
}

export const openPort = (): Port => {
  const tell = globalThis.ferruneSend
  delete globalThis.ferruneSend
  const listeners = new Map<string, Set<(payload: never) => void>>()
  const waiting = new Map<number, PromiseWithResolvers<unknown>>()
  let lastId = 0
  const send = (message: DocumentMessage): void => tell?.(JSON.stringify(message))

  const receiveAnswer = ({ id, value, error }: Answer): void => {
    const answer = waiting.get(id)
    waiting.delete(id)
    if (error === undefined) answer?.resolve(value)
    else answer?.reject(new Error(error))
  }
  const deliver = (channel: string, payload: unknown): void => {
    if (channel === "answer") receiveAnswer(payload as Answer)
    // Goes over a copy, so listeners may subscribe or unsubscribe meanwhile.
    for (const listener of [...(listeners.get(channel) ?? [])]) {
      try {
        listener(payload as never)
      } catch (cause) {
        reportError(cause)
      }
    }
  }
  /** What comes behind a packed message waits for it. */
  let last = Promise.resolve()
  let behind = 0
  const deliverInTurn = (channel: string, payload: unknown): void => {
    behind++
    // Waits for the payload and for all before it. `allSettled` never rejects, so a payload that
    // fails to unpack is reported and the next still gets its turn.
    last = Promise.allSettled([payload, last]).then(([arrived]) => {
      behind--
      if (arrived.status === "fulfilled") deliver(channel, arrived.value)
      else reportError(arrived.reason)
    })
  }
  const receive = (channel: string, payload: unknown): void => {
    if (behind > 0) deliverInTurn(channel, payload)
    else deliver(channel, payload)
  }
  const unpack = (channel: string, packed: string): void => {
    const bytes = new Blob([Uint8Array.fromBase64(packed)]).stream()
    deliverInTurn(channel, new Response(bytes.pipeThrough(new DecompressionStream("deflate-raw"))).json())
  }
  // Neither can be replaced or deleted afterwards, and a second `openPort` in the same document
  // would throw here.
  Object.defineProperty(globalThis, "ferruneReceive", { value: receive })
  Object.defineProperty(globalThis, "ferruneUnpack", { value: unpack })

  return {
    send: (channel, payload) => send(["message", channel, payload]),
    on: (channel, listener) => {
      const known = listeners.get(channel) ?? new Set()
      listeners.set(channel, known.add(listener))
      return () => {
        known.delete(listener)
      }
    },
    invoke: (channel, payload) => {
      const id = ++lastId
      const answer = Promise.withResolvers<unknown>()
      waiting.set(id, answer)
      send(["invoke", channel, payload, id])
      return answer.promise
    },
  }
}
