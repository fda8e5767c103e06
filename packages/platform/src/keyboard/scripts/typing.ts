import type {} from "../../page/scripts/document/driver.ts"
import type { TypingFor } from "../type-ahead.ts"
import type { HeldKey } from "./keys.ts"

/**
 * Keeps from the page what is typed between a shortcut that opens a field of the application and the moment when the
 * keyboard leaves for it. The page gets it after all when it uses the shortcut itself.
 */
export const keepTyping = (describe: (event: KeyboardEvent) => HeldKey, isLent: () => boolean) => {
  const { listen, on, push, send } = ferrune
  const OPENS_FIELD = /^[tlf]$/i
  const MODIFIER = /^(Control|Shift|Alt|Meta|AltGraph|CapsLock|NumLock|Dead|Process|Unidentified)$/
  const LONGEST_MS = 5_000
  /** Keys that were on their way still arrive after the keyboard has left. The field is drawn by then. */
  const LAST_KEY_MS = 50
  const SAME_PRESS_MS = 4
  let typed: Array<HeldKey> | undefined
  /** On their way back to the page. Later keys wait for them. */
  let returning: Array<HeldKey> = []
  let deadline: number | undefined
  let turn = 0
  let isControlLast = false
  /** Any other key would give itself away by coming up. */
  const seenDown = new Set<string>()
  /** It came up before its press was passed on, and doesn't come up again. */
  let passedOn = ""

  const endIn = (millis: number, end: () => void): void => {
    turn += 1
    clearTimeout(deadline)
    deadline = window.setTimeout(end, millis)
  }
  const begin = (): void => {
    typed ??= []
    returning = []
    endIn(LONGEST_MS, giveToPage)
  }
  const giveToPage = (): void => {
    // What waited for it outside comes after newer keys.
    const keys = (typed ?? []).sort((one, other) => one.time - other.time)
    typed = undefined
    clearTimeout(deadline)
    if (keys.length === 0) return
    push("typedForPage", keys)
    begin()
    returning = keys
  }
  const giveToField = (): void => {
    push("typedForField", typed ?? [])
    typed = undefined
  }
  /** The shortcut may have gone down in another frame, from which the page then moved the keyboard here. */
  const ask = (): void => {
    begin()
    send("typingFor", turn, "latest")
  }
  const leave = (): void => {
    isControlLast = false
    returning = []
    seenDown.clear()
    endIn(LAST_KEY_MS, giveToField)
  }
  const hide = (event: KeyboardEvent): void => {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  const hasReturned = (event: KeyboardEvent): boolean => {
    const { key, time } = describe(event)
    if (returning[0]?.key !== key || Math.abs(returning[0].time - time) > SAME_PRESS_MS) return false
    returning.shift()
    if (returning.length === 0) giveToPage()
    return true
  }
  const opensField = ({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): boolean =>
    (ctrlKey || metaKey) && !shiftKey && !altKey && OPENS_FIELD.test(key)

  on("typingFor", ([asked, owner]: [number, TypingFor]) => {
    if (asked !== turn) return
    // On a busy machine the keyboard leaves much later, and until then every key still comes here.
    if (owner === "Field") endIn(LONGEST_MS, leave)
    else giveToPage()
  })
  if (document.hasFocus()) ask()
  // While a program borrows the keyboard, the keys are collected anyway.
  const hasMoved = ({ target, isTrusted }: Event): boolean => isTrusted && target === window && !isLent()
  listen(window, "focus", (event) => hasMoved(event) && ask())
  listen(window, "blur", (event) => hasMoved(event) && leave())
  listen(window, "keyup", (event: KeyboardEvent) => {
    if (!event.isTrusted || MODIFIER.test(event.key) || seenDown.delete(event.code)) return
    // These keys are taken before any document hears them go down.
    if (isControlLast && OPENS_FIELD.test(event.key)) {
      passedOn = event.code
      begin()
    }
    if (typed) hide(event)
  })

  return {
    /** The short way for a letter: true while nothing is kept. */
    passes: ({ code }: KeyboardEvent): boolean => {
      isControlLast = false
      if (typed === undefined) seenDown.add(code)
      return typed === undefined
    },
    /** Hears every other key go down; true for one that is kept. */
    keeps: (event: KeyboardEvent, isCommand: boolean): boolean => {
      isControlLast = /^(Control|Meta)$/.test(event.key) && !event.shiftKey && !event.altKey
      if (typed === undefined || isCommand || event.isComposing || MODIFIER.test(event.key) || hasReturned(event)) {
        if (isControlLast) passedOn = ""
        if (event.code !== passedOn) seenDown.add(event.code)
        return false
      }
      hide(event)
      const isSign = event.getModifierState("AltGraph")
      typed.push({ ...describe(event), ...(isSign && { control: false, alt: false }) })
      return true
    },
    held: (shortcut: KeyboardEvent): void => void (opensField(shortcut) && ask()),
  }
}
