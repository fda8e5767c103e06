import type { Loan } from "../../shared/keyboard/kept-keys.ts"
import type {} from "../driver/driver.ts"
import { focusedElement } from "../driver/focused-element.ts"

/** Chromium may take it to the main frame twice. */
const SETTLES_MS = 300
/** It may come to a frame only to be taken to the main one. */
const PASSES_MS = 50

const focused = (): HTMLElement | null => {
  const element = focusedElement()
  return element === document.body ? null : (element as HTMLElement | null)
}

const isFrame = (element: HTMLElement | null): boolean => element !== null && "contentWindow" in element

/**
 * When the keyboard comes back to a page, Chromium gives it to the main frame, and lets all others forget what was focused in
 * them. Each document on the way to the frame that had it hands it on, and hides from the page that it came by.
 */
export const handKeyboardOn = (): void => {
  const { listen, on } = ferrune
  /** What is to be focused again when the keyboard comes back to the page. */
  let last: HTMLElement | null = null
  /** What was focused when the keyboard last left this document, be it for a frame in it. */
  let before: HTMLElement | null = null
  /** The frame that the keyboard is on its way to. */
  let next: HTMLElement | null = null
  let isHere = document.hasFocus()
  let cameAt = 0
  let settling: number | undefined

  const handOn = (): void => {
    const frame = next as HTMLIFrameElement
    if (isHere && focused() === frame) frame.contentWindow?.focus()
    next = null
    // The user clicked here meanwhile.
    if (isHere) window.dispatchEvent(new FocusEvent("focus"))
  }

  const arrive = (arrival?: Event): void => {
    clearTimeout(settling)
    settling = window.setTimeout(() => {
      if (document.hasFocus()) last = null
    }, SETTLES_MS)
    // The page has focused something else meanwhile.
    if (!last?.isConnected || (focused() !== null && focused() !== last)) return
    if (isFrame(last)) {
      arrival?.stopImmediatePropagation()
      next = last
      // While Chromium still moves the keyboard, it can't be moved on.
      setTimeout(handOn)
    }
    last.focus({ preventScroll: true })
  }

  /** It is about to leave for a moment, or to come. A click finds its own way. */
  on("lend", ({ isClick, isBorrower }: Loan) => {
    if (isBorrower && isClick) return
    clearTimeout(settling)
    last = focused()
  })
  on("handsKeyboardOn", () => isFrame(last))
  on("keyboardLeft", () => {
    if (document.hasFocus()) return false
    clearTimeout(settling)
    // It may have come and gone meanwhile, and what was focused may be forgotten.
    last = focused() ?? last
    return true
  })
  /** Nothing could be told before: the page stood still. */
  on("keyboardWasAway", () => {
    if (document.hasFocus() && !isHere) return
    last = before
    if (isHere) arrive()
  })

  const follow = (event: Event): void => {
    const [target] = event.composedPath()
    const isWindow = event.isTrusted && target === window
    const isHidden = isWindow ? next !== null : target === last && isFrame(last)
    if (isHidden) event.stopImmediatePropagation()
    if (!isWindow) return
    const wasHere = isHere
    isHere = event.type === "focus"
    if (isHere) cameAt = performance.now()
    else if (wasHere && (focused() !== null || performance.now() > cameAt + PASSES_MS)) before = focused()
    if (isHere && !isHidden && last !== null) arrive(event)
  }
  for (const type of ["focus", "focusin", "blur", "focusout"]) listen(window, type, follow)
  listen(window, "mousedown", () => {
    last = null
  })
}
