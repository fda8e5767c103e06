import type { KeyPress } from "../../window/shortcuts.ts"
import type {} from "./driver.ts"

/** A key that waits outside the page, with what it takes to send it there again. */
export interface HeldKey extends KeyPress {
  readonly keyCode: number
  readonly location: number
  readonly isRepeat: boolean
  /** Milliseconds since 1970. */
  readonly time: number
}

/**
 * Keys that Chromium or the application may act on are held before the page sees them. Those that nobody takes come back,
 * as keys that Chromium itself leaves alone, under the time of the first press. Typing and editing are never held.
 */
export const holdKeys = (): void => {
  const { listen, on, send } = ferrune
  const EDITING = /^(a|b|c|i|v|x|y|z|backspace|delete|insert|enter|home|end|arrow\w+)$/
  const SHIFTED_EDITING = /^(v|z|enter|backspace|home|end|arrow\w+)$/
  const BARE = /^(F\d+|Escape|Browser\w+|Launch\w+|Zoom\w+|GoBack|GoHome)$/
  const MODIFIER = /^(Control|Shift|Alt|Meta|AltGraph|CapsLock|NumLock|Dead|Process|Unidentified)$/
  const SAME_PRESS_MS = 1
  const isMac = navigator.platform.startsWith("Mac")
  const held = new Map<string, number>()

  const isHeld = (event: KeyboardEvent): boolean => {
    const { key, ctrlKey, metaKey, altKey, shiftKey, isComposing } = event
    if (isComposing || MODIFIER.test(key) || event.getModifierState("AltGraph")) return false
    if (BARE.test(key)) return true
    // On a Mac, Option types characters.
    if (!ctrlKey && !metaKey) return altKey && !isMac
    return altKey || !(shiftKey ? SHIFTED_EDITING : EDITING).test(key.toLowerCase())
  }

  const describe = (event: KeyboardEvent): HeldKey => ({
    key: event.key,
    code: event.code,
    control: event.ctrlKey,
    shift: event.shiftKey,
    alt: event.altKey,
    meta: event.metaKey,
    keyCode: event.keyCode,
    location: event.location,
    isRepeat: event.repeat,
    time: performance.timeOrigin + event.timeStamp,
  })

  listen(window, "keydown", (event: KeyboardEvent) => {
    if (!event.isTrusted || !isHeld(event)) return
    if (Math.abs((held.get(event.code) ?? Number.NEGATIVE_INFINITY) - event.timeStamp) < SAME_PRESS_MS) {
      held.delete(event.code)
      setTimeout(() => !event.defaultPrevented && send("keyUnused", describe(event)))
      return
    }
    event.preventDefault()
    event.stopImmediatePropagation()
    held.set(event.code, event.timeStamp)
    send("key", describe(event))
  })

  // Chromium would zoom the interface. The listener slows down scrolling, so it is there only while Control is down.
  let zooming: AbortController | undefined
  const stopZooming = () => {
    zooming?.abort()
    zooming = undefined
  }
  const zoom = (event: WheelEvent): void => {
    if (!event.ctrlKey) stopZooming()
    if (!event.ctrlKey || event.defaultPrevented) return
    event.preventDefault()
    send("wheelZoom", event.deltaY < 0)
  }
  const awaitZoom = () => {
    if (zooming) return
    zooming = new AbortController()
    window.addEventListener("wheel", zoom, { passive: false, signal: zooming.signal })
  }
  on("control", awaitZoom)
  listen(window, "keyup", ({ key }: KeyboardEvent) => key === "Control" && stopZooming())
  listen(window, "keydown", ({ key, isTrusted }: KeyboardEvent) => {
    if (key !== "Control" || !isTrusted || zooming) return
    awaitZoom()
    // The pointer may be in another frame.
    send("control", true, "latest")
  })
}
