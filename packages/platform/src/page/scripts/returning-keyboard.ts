import type {} from "./driver.ts"

/**
 * When the keyboard comes back to a page, Chromium gives it to the main frame, and lets all others forget what was focused in
 * them. Each document on the way to the frame that had it hands it on, and hides from the page that it came by.
 */
export const handKeyboardOn = (): void => {
  const { listen, on } = ferrune
  /** Chromium may take it to the main frame twice. */
  const SETTLES_MS = 300
  /** What was focused when the keyboard left the page from here or from a frame in here. */
  let last: HTMLElement | null = null
  /** The frame that the keyboard is on its way to. */
  let next: HTMLElement | null = null
  let isHere = false
  let settling: number | undefined

  const focused = (): HTMLElement | null => {
    let element = document.activeElement
    while (element?.shadowRoot?.activeElement) element = element.shadowRoot.activeElement
    return element as HTMLElement | null
  }
  const forget = (): void => {
    last = null
  }

  on("keyboardLeft", () => {
    if (document.hasFocus()) return false
    clearTimeout(settling)
    last = focused()
    return true
  })

  const handOn = (): void => {
    const frame = next as HTMLIFrameElement
    if (isHere && focused() === frame) frame.contentWindow?.focus()
    next = null
    // The user clicked here meanwhile.
    if (isHere) window.dispatchEvent(new FocusEvent("focus"))
  }

  const arrive = (element: HTMLElement, arrival: Event): void => {
    clearTimeout(settling)
    settling = window.setTimeout(() => document.hasFocus() && forget(), SETTLES_MS)
    // The page has focused something else meanwhile.
    if (document.activeElement !== document.body && focused() !== element) return
    if ("contentWindow" in element) {
      arrival.stopImmediatePropagation()
      next = element
      // While Chromium still moves the keyboard, it can't be moved on.
      setTimeout(handOn)
    }
    element.focus({ preventScroll: true })
  }

  const follow = (event: Event): void => {
    const [target] = event.composedPath()
    const isWindow = event.isTrusted && target === window
    if (isWindow) isHere = event.type === "focus"
    const isHidden = isWindow ? next !== null : last !== null && target === last && "contentWindow" in last
    if (isHidden) event.stopImmediatePropagation()
    else if (isWindow && isHere && last?.isConnected) arrive(last, event)
  }
  for (const type of ["focus", "focusin", "blur", "focusout"]) listen(window, type, follow)
  listen(window, "mousedown", forget)
}
