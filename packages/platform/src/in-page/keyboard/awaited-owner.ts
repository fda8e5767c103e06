import type { keepKeys } from "../../shared/keyboard/kept-keys.ts"
import { WARNING } from "../../shared/keyboard/signs.ts"
import { FIELD_LETTERS } from "../../shared/keyboard/taken-keys.ts"
import type {} from "../driver/driver.ts"

/**
 * The keys are the page's only once the main process has said so, and only until something happens that it may know more of: the
 * keyboard comes to the document or leaves it, or a shortcut may have opened a field of the application.
 */
export const awaitOwner = (keys: ReturnType<typeof keepKeys>) => {
  const { listen, on, push } = ferrune
  /** Keys that were on their way still arrive after the keyboard has left. */
  const LAST_KEY_MS = 50
  /** Control went down, and no other key since. */
  let isControlLast = false

  const ask = (about?: { readonly shortcutAt: number }): void => {
    push("typingFor", { number: keys.ask(), ...about })
  }
  const hasMoved = ({ target, isTrusted }: Event): boolean => isTrusted && target === window && !keys.isLent()
  on("typingIsFor", ({ number, isLast, word }) => {
    if (!document.hasFocus()) keys.lose()
    return keys.answer(number, isLast, word)
  })
  listen(window, "focus", (event) => hasMoved(event) && ask())
  listen(window, "blur", (event) => {
    if (!hasMoved(event)) return
    keys.lose()
    setTimeout(push, LAST_KEY_MS, "toldAll", null)
  })
  if (document.hasFocus()) ask()

  return {
    isKept: (): void => {
      if (!keys.isAsking()) ask()
    },
    goesDown: ({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): void => {
      isControlLast = /^(Control|Meta)$/.test(key) && !shiftKey && !altKey
      if ((ctrlKey || metaKey) && !shiftKey && !altKey && FIELD_LETTERS.includes(key.toLowerCase())) ask()
    },
    /** Shortcuts are taken before any document hears them go down, and the main process may hear of them later still. */
    comesUp: (event: KeyboardEvent): void => {
      if (["Control", "Meta", WARNING].includes(event.key)) ask()
      else if (isControlLast && FIELD_LETTERS.includes(event.key.toLowerCase()))
        ask({ shortcutAt: keys.describe(event).time })
    },
  }
}
