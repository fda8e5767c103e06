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

/** On this channel the layer itself hears the keys that a document has no use for. */
export const KEY_CHANNEL = "key"

export type Answer = { readonly id: number; readonly value?: unknown; readonly error?: string }

/** On this channel the layer itself hears of a file that didn't arrive. */
export const LOST_CHANNEL = "lost"
