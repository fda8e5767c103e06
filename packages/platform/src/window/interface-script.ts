/**
 * These functions run inside interface documents, before any of their own scripts. Each is sent as its text, so it uses
 * nothing from outside its body.
 */

/** How an interface document and the main process talk: messages on named channels, in order. */
export interface Port {
  readonly send: (channel: string, payload?: unknown) => void
  /** Gives a function that removes the listener. */
  readonly on: (channel: string, listener: (payload: never) => void) => () => void
  /** Waits for the main process's answer, and fails with its text. */
  readonly invoke: (channel: string, payload?: unknown) => Promise<unknown>
}

export type DocumentMessage =
  | readonly ["message", channel: string, payload: unknown]
  | readonly ["invoke", channel: string, payload: unknown, id: number]

export type Answer = { readonly id: number; readonly value?: unknown; readonly error?: string }

declare global {
  var ferruneReceive: (channel: string, payload: unknown) => void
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
  const receive = (channel: string, payload: unknown): void => {
    if (channel === "answer") receiveAnswer(payload as Answer)
    for (const listener of [...(listeners.get(channel) ?? [])]) {
      try {
        listener(payload as never)
      } catch (cause) {
        reportError(cause)
      }
    }
  }
  Object.defineProperty(globalThis, "ferruneReceive", { value: receive })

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

/** A click into an interface document while a page has the keyboard often ends on the window's body instead. */
export const keepFocus = (): void => {
  const FOCUS_IS_LOST_WITHIN_MS = 500
  let pressedAt = Number.NEGATIVE_INFINITY
  let target: HTMLElement | undefined
  addEventListener("pointerdown", () => {
    pressedAt = performance.now()
    target = undefined
  })
  addEventListener("focusin", (event) => {
    if (event.target instanceof HTMLElement) target = event.target
  })
  addEventListener("blur", () => {
    if (performance.now() - pressedAt > FOCUS_IS_LOST_WITHIN_MS) return
    pressedAt = Number.NEGATIVE_INFINITY
    setTimeout(() => {
      window.focus()
      target?.focus({ preventScroll: true })
    })
  })
}

/** The text that runs first in every frame of a window; it acts in the interface documents alone. */
export const interfaceScript = (bridge: string): string => `(() => {
  if (window === top) return
  if (parent !== top) { delete globalThis.ferruneSend; return }
  const port = (${openPort})();
  (${keepFocus})();
  (${bridge})(port)
})()`
