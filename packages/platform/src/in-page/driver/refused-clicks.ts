import type {} from "./driver.ts"

/** Hides from a document the click of a program that is meant for another one, in whose place the page has brought this one. */
export const refuseClicks = (): void => {
  const { listen, on } = ferrune
  const LONGEST_MS = 1_000
  const TYPES = ["pointerdown", "mousedown", "pointerup", "mouseup", "click", "auxclick", "dblclick", "contextmenu"]
  let refusesUntil = 0
  /** Nothing that follows from a refused press gets through either. */
  let isRefused = false

  on("refuseClicks", (isRefusing) => {
    refusesUntil = isRefusing ? performance.now() + LONGEST_MS : 0
  })
  const hide = (event: Event): void => {
    if (!event.isTrusted) return
    if (event.type === "pointerdown") isRefused = performance.now() < refusesUntil
    if (!isRefused) return
    event.stopImmediatePropagation()
    // Without the first event Chromium would make none of the others, whose effects have to be prevented.
    if (!event.type.startsWith("pointer")) event.preventDefault()
  }
  for (const type of TYPES) listen(window, type, hide)
}
