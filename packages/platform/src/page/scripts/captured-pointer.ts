import type {} from "./driver.ts"

/** Tells that the document captured the pointer, and frees it when it is told to. */
export const followCapture = (): void => {
  const { listen, on, push } = ferrune
  const REST_MS = 1_500
  let freedAt = Number.NEGATIVE_INFINITY
  listen(document, "pointerlockchange", () => {
    const isCaptured = document.pointerLockElement !== null
    // A page may capture it again at once, without its user doing anything.
    if (isCaptured && performance.now() - freedAt < REST_MS) document.exitPointerLock()
    else push("captured", isCaptured)
  })
  on("buried", () => document.exitPointerLock())
  on("freePointer", () => {
    freedAt = performance.now()
    document.exitPointerLock()
  })
}
