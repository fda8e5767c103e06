import type {} from "../../page/scripts/document/driver.ts"
import type { collectKeys as CollectKeys } from "../document/collected-keys.ts"
import type { KeyPress } from "../shortcuts.ts"
import type { lendKeyboard as LendKeyboard } from "./lent-keyboard.ts"
import type { handKeyboardOn as HandKeyboardOn } from "./returning-keyboard.ts"
import type { keepTyping as KeepTyping } from "./typing.ts"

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
 * as keys that Chromium itself leaves alone, under the time of the first press. Typing and editing are held only
 * after a shortcut that opens a field of the application, until it is known whom they are meant for.
 */
export const holdKeys = (
  isCommandKey: (event: KeyboardEvent) => boolean,
  pressTime: (timeStamp: number) => number,
  isProbe: (event: KeyboardEvent) => boolean,
  collectKeys: typeof CollectKeys,
  lendKeyboard: typeof LendKeyboard,
  keepTyping: typeof KeepTyping,
  handKeyboardOn: typeof HandKeyboardOn,
): void => {
  const { listen, on, push, send } = ferrune
  const SAME_PRESS_MS = 4
  const KEPT = 64
  /** A key may go down again before it is back. */
  let held: ReadonlyArray<KeyboardEvent> = []

  const isHeld = (event: KeyboardEvent): boolean =>
    isCommandKey(event) || (event.key === "Escape" && !event.isComposing)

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
    time: pressTime(event.timeStamp),
  })

  const lent = lendKeyboard(
    isProbe,
    collectKeys(
      describe,
      ({ timeStamp }) => timeStamp,
      (key) => push("strayKey", key),
    ),
  )
  const typing = keepTyping(describe, lent.isLent)
  handKeyboardOn()
  // Last of all: nobody but the page is kept from knowing.
  for (const type of ["focus", "focusin", "blur", "focusout"]) listen(window, type, lent.hideAbsence)

  const afterPage = (event: KeyboardEvent): void =>
    push(event.defaultPrevented ? "keyUsed" : "keyUnused", describe(event))

  const hold = (event: KeyboardEvent): void => {
    if (typing.keeps(event, isCommandKey(event)) || !isHeld(event)) return
    const first = held.find(
      ({ code, timeStamp }) => code === event.code && Math.abs(timeStamp - event.timeStamp) < SAME_PRESS_MS,
    )
    if (first) {
      held = held.filter((other) => other !== first)
      setTimeout(afterPage, 0, event)
      return
    }
    event.preventDefault()
    event.stopImmediatePropagation()
    held = [...held.slice(1 - KEPT), event]
    push("key", describe(event))
    typing.held(event)
  }

  // Chromium would zoom the interface. The listener slows down scrolling, so it is there only while Control is down.
  let zooming: AbortController | undefined
  const stopZooming = () => {
    zooming?.abort()
    zooming = undefined
  }
  const zoom = (event: WheelEvent): void => {
    if (!event.ctrlKey) stopZooming()
    if (!event.isTrusted || !event.ctrlKey || event.defaultPrevented) return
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

  // The only listener of ours that every key passes.
  listen(window, "keydown", (event: KeyboardEvent) => {
    if (!event.isTrusted || lent.ownerOf(event) !== undefined) return
    const { key } = event
    if (key === "Enter" || key === " " || key === "Delete") send("acted", true, "latest")
    const isLetter = key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey
    if (isLetter && typing.passes(event)) return
    hold(event)
    if (key !== "Control" || zooming) return
    awaitZoom()
    // The pointer may be in another frame.
    send("control", true, "latest")
  })
}
