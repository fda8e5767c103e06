import type {} from "../../page/scripts/document/driver.ts"
import type { keepKeys } from "../document/kept-keys.ts"
import { FIELD_LETTERS } from "../taken-keys.ts"

/** A document has the keyboard, and doesn't know whom the next keys are meant for. */
export interface TypingQuestion {
  /** A later question makes the answer worthless. */
  readonly number: number
  /** When the key of a shortcut came up that had not gone down here. */
  readonly shortcutAt?: number
}

/**
 * Notices when it isn't known whom the next keys are meant for: after a shortcut that opens a field of the application, and when
 * the keyboard comes to the document. Until the main process has decided, the page gets nothing of what is typed.
 */
export const awaitOwner = (keys: ReturnType<typeof keepKeys>) => {
  const { listen, on, push } = ferrune
  const ASKS_AGAIN_MS = 4_500
  /** Keys that were on their way still arrive after the keyboard has left. */
  const LAST_KEY_MS = 50
  let isControlLast = false
  let again: number | undefined

  const askAgain = (): void => {
    clearTimeout(again)
    again = window.setTimeout(() => keys.isKeeping() && !keys.isLent() && document.hasFocus() && ask(), ASKS_AGAIN_MS)
  }
  const ask = (about?: { readonly shortcutAt: number }): void => {
    push("typingFor", { number: keys.ask(), ...about })
    askAgain()
  }
  const hasMoved = ({ target, isTrusted }: Event): boolean => isTrusted && target === window && !keys.isLent()
  on("keepTyping", () => {
    keys.keep()
    askAgain()
  })
  listen(window, "focus", (event) => hasMoved(event) && ask())
  listen(window, "blur", (event) => hasMoved(event) && setTimeout(push, LAST_KEY_MS, "toldAll", null))
  if (document.hasFocus()) ask()

  return {
    goesDown: ({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): void => {
      isControlLast = /^(Control|Meta)$/.test(key) && !shiftKey && !altKey
      if ((ctrlKey || metaKey) && !shiftKey && !altKey && FIELD_LETTERS.includes(key.toLowerCase())) ask()
    },
    /** These keys are taken before any document hears them go down, and the main process may hear of them later still. */
    comesUp: (event: KeyboardEvent): void => {
      if (isControlLast && FIELD_LETTERS.includes(event.key.toLowerCase()))
        ask({ shortcutAt: keys.describe(event).time })
    },
  }
}
