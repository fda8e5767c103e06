import type {} from "./driver.ts"

/** Tells that the document captured the pointer, and frees it when it is told to. */
export const followCapture = (): void => {
  const { listen, unlisten, on, push } = ferrune
  /** The user took the pointer back, and hasn't clicked in the page since. */
  let isFreed = false
  const click = ({ isTrusted }: MouseEvent) => {
    if (!isTrusted) return
    isFreed = false
    unlisten(window, "mousedown", click)
  }
  listen(document, "pointerlockchange", () => {
    const isCaptured = document.pointerLockElement !== null
    // Chromium would let a page capture it again at once.
    if (isCaptured && isFreed) document.exitPointerLock()
    else push("captured", isCaptured)
  })
  on("buried", () => document.exitPointerLock())
  on("freePointer", () => {
    isFreed = true
    listen(window, "mousedown", click)
    document.exitPointerLock()
  })
}
