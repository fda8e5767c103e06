import { isCommandKey } from "../keyboard/document/command-key.ts"
import { takeKeys } from "../keyboard/document/take-keys.ts"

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

/** On this channel the layer itself hears the keys that a document has no use for. */
export const KEY_CHANNEL = "key"

export type Answer = { readonly id: number; readonly value?: unknown; readonly error?: string }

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

/** An interface document goes nowhere else. Chromium pauses no request for our own files, so it is kept from within. */
export const stayOnDocument = (): void =>
  navigation.addEventListener("navigate", (event) => {
    const place = (url: string) => url.replace(/[?#].*/s, "")
    if (event.downloadRequest === null && place(event.destination.url) !== place(location.href)) event.preventDefault()
  })

/** A click into an interface document while a page has the keyboard often ends on the window's body instead. */
export const keepFocus = (): void => {
  const FOCUS_IS_LOST_WITHIN_MS = 500
  let pressedAt = Number.NEGATIVE_INFINITY
  let target: HTMLElement | undefined
  const lastGiven = () => parent.document.documentElement.dataset.focusGiven
  let givenBefore: string | undefined
  addEventListener("pointerdown", () => {
    givenBefore = lastGiven()
    pressedAt = performance.now()
    target = undefined
  })
  addEventListener("focusin", (event) => {
    if (event.target instanceof HTMLElement) target = event.target
  })
  const regain = () => {
    window.focus()
    target?.focus({ preventScroll: true })
  }
  // A page that was given the keyboard just before this document takes it away late, without getting it either.
  const isLeftWithNobody = () =>
    parent.document.hasFocus() && parent.document.activeElement === frameElement && !document.hasFocus()
  addEventListener("blur", () => setTimeout(() => isLeftWithNobody() && regain()))
  addEventListener("blur", () => {
    if (performance.now() - pressedAt > FOCUS_IS_LOST_WITHIN_MS) return
    pressedAt = Number.NEGATIVE_INFINITY
    setTimeout(() => {
      // The click may have opened a dialog or chosen a page, which keeps the keyboard.
      if (parent.document.activeElement?.matches(".modals") || lastGiven() !== givenBefore) return
      regain()
    })
  })
}

/**
 * Moves the window by what the document marks with `app-region: drag`, where no control lies. Chromium does so for the
 * window's own document alone, and would keep the wheel and the right button from such places.
 */
export const moveWindow = (): void => {
  const CONTROL = `a[href], button, input, select, textarea, summary, [role], [tabindex], [draggable="true"], [contenteditable]`
  const STARTS_AFTER_PX = 4
  let start: { readonly x: number; readonly y: number; readonly left: number; readonly top: number } | undefined
  let isMoving = false
  let isRestoring = false

  const isBetweenRows = (list: Element, y: number): boolean =>
    (list.matches("ul") || getComputedStyle(list).overflowY === "auto") &&
    y < (list.lastElementChild?.getBoundingClientRect().bottom ?? 0)
  const isHandle = ({ target, clientY }: MouseEvent): boolean => {
    // A press falls through whatever is in a view transition.
    if (!(target instanceof Element) || document.activeViewTransition || isBetweenRows(target, clientY)) return false
    for (let element: Element | null = target; element; element = element.parentElement) {
      const region = getComputedStyle(element).getPropertyValue("app-region")
      if (region === "drag") return true
      if (region === "no-drag" || element.matches(CONTROL)) return false
    }
    return false
  }
  const host = parent as Window & { maximize?: () => void; restore?: () => void }
  const isMaximized = (): boolean => host.matchMedia("(display-state: maximized)").matches

  addEventListener("pointerdown", (event) => {
    if (event.button !== 0 || event.defaultPrevented || !isHandle(event)) return
    start = { x: event.screenX, y: event.screenY, left: host.screenX, top: host.screenY }
    isMoving = false
    isRestoring = false
  })
  addEventListener("pointermove", ({ screenX, screenY, pointerId }) => {
    if (start === undefined) return
    const [right, down] = [screenX - start.x, screenY - start.y]
    if (!isMoving && Math.hypot(right, down) < STARTS_AFTER_PX) return
    // Any sooner, and a double click would have lost its target.
    if (!isMoving) document.documentElement.setPointerCapture(pointerId)
    if (!isMoving && isMaximized()) {
      // A move takes along the size that the window has, which must no longer be the screen's.
      isRestoring = true
      host.addEventListener(
        "resize",
        () => {
          isRestoring = false
        },
        { once: true },
      )
      host.restore?.()
      // The restored window comes under the pointer.
      start = { x: screenX, y: screenY, left: screenX - 100, top: screenY - 10 }
    }
    isMoving = true
    if (!isRestoring) host.moveTo(start.left + screenX - start.x, start.top + screenY - start.y)
  })
  const stop = () => {
    start = undefined
  }
  addEventListener("pointerup", ({ screenY }) => {
    if (start && isMoving && screenY <= 0) host.maximize?.()
    stop()
  })
  addEventListener("pointercancel", stop)
  addEventListener("dblclick", (event) => {
    if (event.defaultPrevented || !isHandle(event)) return
    if (isMaximized()) host.restore?.()
    else host.maximize?.()
  })
}

/** The text that runs first in every frame of a window; it acts in the interface documents alone. */
export const interfaceScript = (bridge: string): string => `(() => {
  if (window === top) return
  if (parent !== top) { delete globalThis.ferruneSend; return }
  const port = (${openPort})();
  (${stayOnDocument})();
  (${keepFocus})();
  (${moveWindow})();
  (${takeKeys})(${isCommandKey}, (key) => port.send("${KEY_CHANNEL}", key));
  addEventListener("contextmenu", (event) => event.preventDefault());
  (${bridge})(port)
})()`
