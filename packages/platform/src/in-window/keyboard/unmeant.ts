import { focusAgain, hasModal } from "../boxes/modal.ts"
import { pageTurnedTo } from "./guests.ts"
import { isLent } from "./lent-keyboard.ts"
import { isFieldAwaited, keys } from "./type-ahead.ts"

/** The keyboard can come a moment before the press that brings it, and goes on to where that was. */
const PRESSES_WITHIN_MS = 50

let returning: number | undefined

/** The page that should have the keyboard, unless the application itself led it here. */
const ownerOfKeyboard = (): HTMLElement | undefined => {
  const page = isLent() || isFieldAwaited() || hasModal() ? undefined : pageTurnedTo()
  return page?.checkVisibility({ visibilityProperty: true }) ? page : undefined
}

const giveBack = (): void => {
  const page = ownerOfKeyboard()
  if (page) focusAgain(page)
}

// Nobody turns to this document itself, but every frame in it can lead the keyboard here. What is typed meanwhile is for the page.
addEventListener("focus", ({ isTrusted, target }) => {
  if (!isTrusted || target !== window || !ownerOfKeyboard()) return
  keys.keep()
  clearTimeout(returning)
  returning = window.setTimeout(giveBack, PRESSES_WITHIN_MS)
})
addEventListener("blur", ({ isTrusted, target }) => {
  if (!isTrusted || target !== window || returning === undefined) return
  clearTimeout(returning)
  returning = undefined
  if (!isFieldAwaited() && !isLent()) while (!keys.release());
})
