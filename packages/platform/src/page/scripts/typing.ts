import type {} from "./driver.ts"
import type { HeldKey } from "./keys.ts"

/**
 * Keeps from the page what is typed between a shortcut that opens a field of the application and the moment when the
 * keyboard leaves for it. The page gets it after all when it uses the shortcut itself.
 */
export const keepTyping = (describe: (event: KeyboardEvent) => HeldKey) => {
  const { listen, on, push } = ferrune
  const OPENS_FIELD = /^[tlf]$/i
  const MODIFIER = /^(Control|Shift|Alt|Meta|AltGraph|CapsLock|NumLock|Dead|Process|Unidentified)$/
  const LONGEST_MS = 2_000
  /** Keys that were on their way still arrive after the keyboard has left. The field is drawn by then. */
  const LAST_KEY_MS = 50
  let typed: Array<HeldKey> | undefined
  let deadline: number | undefined
  let isControlLast = false

  const end = (channel: "typedForField" | "typedForPage"): void => {
    clearTimeout(deadline)
    push(channel, typed ?? [])
    typed = undefined
  }
  const endIn = (millis: number, channel: Parameters<typeof end>[0]): void => {
    clearTimeout(deadline)
    deadline = window.setTimeout(end, millis, channel)
  }
  const begin = (): void => {
    typed ??= []
    endIn(LONGEST_MS, "typedForPage")
  }
  const leave = (): void => {
    isControlLast = false
    endIn(LAST_KEY_MS, "typedForField")
  }
  const hide = (event: KeyboardEvent): void => {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  const opensField = ({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): boolean =>
    (ctrlKey || metaKey) && !shiftKey && !altKey && OPENS_FIELD.test(key)

  on("fieldOpened", leave)
  listen(window, "blur", ({ target, isTrusted }) => isTrusted && target === window && leave())
  listen(window, "keyup", (event: KeyboardEvent) => {
    if (typed?.some(({ code }) => code === event.code)) hide(event)
    // The key for a new tab is taken before any document hears it go down.
    else if (event.isTrusted && isControlLast && event.key.toLowerCase() === "t") begin()
  })

  return {
    /** Hears every key go down; true for one that is kept. */
    keeps: (event: KeyboardEvent, isCommand: boolean): boolean => {
      isControlLast = /^(Control|Meta)$/.test(event.key) && !event.shiftKey && !event.altKey
      if (typed === undefined || isCommand || event.isComposing || MODIFIER.test(event.key)) return false
      hide(event)
      const isSign = event.getModifierState("AltGraph")
      typed.push({ ...describe(event), ...(isSign && { control: false, alt: false }) })
      return true
    },
    held: (shortcut: KeyboardEvent): void => void (opensField(shortcut) && begin()),
    usedByPage: (shortcut: KeyboardEvent): void => void (opensField(shortcut) && end("typedForPage")),
  }
}
