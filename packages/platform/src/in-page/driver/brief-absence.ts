import type {} from "./driver.ts"

const FOLLOWS_WITHIN_MS = 1_000
const LONGEST_MS = 500

/**
 * When a page begins or ceases to fill the screen, Chromium hides it for a moment, often before the document knows of the change.
 * It keeps the keyboard then, as it hardly does when its user turns away. The document hears of that only if it lasts: many a
 * player would pause.
 */
export const overlookBriefAbsence = (): void => {
  const { listen } = ferrune
  let changedAt = Number.NEGATIVE_INFINITY
  let isEnding = false
  let timer: number | undefined
  listen(document, "fullscreenchange", () => {
    changedAt = performance.now()
  })
  // What a document hears after this is its last chance to save something.
  listen(window, "pagehide", () => {
    isEnding = true
  })
  const mayBeginToFill = () => navigator.userActivation.hasBeenActive && document.hasFocus()
  const mayBeBrief = () => !isEnding && (mayBeginToFill() || performance.now() < changedAt + FOLLOWS_WITHIN_MS)
  listen(window, "visibilitychange", (event: Event) => {
    if (!event.isTrusted) return
    const isOverlooked = document.hidden ? mayBeBrief() : timer !== undefined
    clearTimeout(timer)
    timer = undefined
    if (!isOverlooked) return
    event.stopImmediatePropagation()
    if (!document.hidden) return
    timer = window.setTimeout(() => {
      timer = undefined
      document.dispatchEvent(new Event("visibilitychange", { bubbles: true }))
    }, LONGEST_MS)
  })
}
