/**
 * These functions run inside pages, in a script world of our own that the page can't see. Each is sent as its text, so it
 * uses nothing from outside its body but `ferrune`.
 */

export interface Driver {
  /** What happened since the last call; waits for something to happen. Only the main process calls this. */
  readonly next: () => Promise<ReadonlyArray<readonly [channel: string, payload: unknown]> | null>
  /** `latest` replaces a message of the same channel that was not fetched yet. */
  readonly send: (channel: string, payload: unknown, latest?: "latest") => void
  readonly receive: (channel: string, payload: unknown) => void
  readonly on: (channel: string, listener: (payload: never) => void) => void
  /** Listens in the capture phase, before the page. */
  readonly listen: <E extends Event>(target: EventTarget, type: string, listener: (event: E) => void) => void
  /** `document.open()` drops every listener of a document, ours included. */
  readonly relisten: () => void
}

declare global {
  var ferrune: Driver
}

export const installDriver = (): void => {
  const MAX_WAITING = 500
  let waiting: Array<readonly [string, unknown]> = []
  let wake: ((isCurrent: boolean) => void) | undefined
  const receivers = new Map<string, Set<(payload: never) => void>>()
  const listeners: Array<() => void> = []

  globalThis.ferrune = {
    next: async () => {
      wake?.(false)
      if (waiting.length === 0) {
        const isCurrent = await new Promise<boolean>((resolve) => {
          wake = resolve
        })
        if (!isCurrent) return null
      }
      wake = undefined
      return waiting.splice(0)
    },
    send: (channel, payload, latest) => {
      if (latest) waiting = waiting.filter(([other]) => other !== channel)
      if (waiting.length < MAX_WAITING) waiting.push([channel, payload])
      wake?.(true)
    },
    receive: (channel, payload) => {
      for (const listener of receivers.get(channel) ?? []) listener(payload as never)
    },
    on: (channel, listener) => {
      receivers.set(channel, (receivers.get(channel) ?? new Set()).add(listener))
    },
    listen: (target, type, listener) => {
      const listen = () => target.addEventListener(type, listener as (event: Event) => void, { capture: true })
      listeners.push(listen)
      listen()
    },
    relisten: () => {
      for (const listen of listeners) listen()
    },
  }
}
