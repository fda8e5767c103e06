import { isCommandKey } from "./command-key.ts"
import type { KeyPress } from "./pressed-key.ts"

/**
 * Keeps Chromium from acting on keys by itself: it would open windows, close ours or reload the interface. What the
 * document doesn't use either is told.
 */
export const takeKeys = (tell: (key: KeyPress) => void): void => {
  const take = (event: KeyboardEvent): void => {
    // Control alone may begin a zoom by wheel over a page.
    if (!event.isTrusted || !(isCommandKey(event) || event.key === "Control")) return
    event.preventDefault()
    let isUsed = false
    const use = () => {
      isUsed = true
    }
    // The document still sees a fresh event, and says by the usual means that it acted on it.
    Object.defineProperties(event, { preventDefault: { value: use }, defaultPrevented: { get: () => isUsed } })
    const { key, code, keyCode, ctrlKey: control, shiftKey: shift, altKey: alt, metaKey: meta } = event
    const time = Date.now() - performance.now() + event.timeStamp
    let isDecided = false
    const decide = () => {
      if (!isDecided && !isUsed) tell({ key, code, keyCode, control, shift, alt, meta, time })
      isDecided = true
    }
    // The last listener of all. Tasks wait until Chromium has drawn what the key changed, but a handler may stop the event.
    addEventListener("keydown", decide, { once: true })
    setTimeout(decide)
  }

  addEventListener("keydown", take, { capture: true })
  // Chromium would zoom the interface.
  addEventListener("wheel", (event) => event.ctrlKey && event.preventDefault(), { capture: true, passive: false })
}
