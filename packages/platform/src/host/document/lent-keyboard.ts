import type { HeldKey } from "../../page/scripts/keys.ts"
import { focus, focusedElement, focusedInModal, hasModal } from "./modal.ts"
import { emit } from "./registry.ts"

const MOVES_WITHIN_MS = 20
const STRAYS_FOR_MS = 300

/** Who gets the keyboard back. */
let holder: Element | null | undefined
/** It may not have noticed yet that it has the keyboard again. */
let lastHolder: typeof holder
/** Until then, what is typed here was meant for where the keyboard is on its way to. */
let strayUntil = 0

const describe = (event: KeyboardEvent): HeldKey => ({
  key: event.key,
  code: event.code,
  control: event.ctrlKey,
  shift: event.shiftKey,
  alt: event.altKey,
  meta: event.metaKey,
  keyCode: event.keyCode,
  location: event.location,
  isRepeat: event.repeat,
  time: performance.timeOrigin + event.timeStamp,
})

addEventListener(
  "keydown",
  (event) => {
    if (performance.now() > strayUntil || hasModal() || !event.isTrusted) return
    event.preventDefault()
    event.stopImmediatePropagation()
    emit("keyboard.stray", describe(event))
  },
  { capture: true },
)

/** Chromium tells this document late, and nothing at all when the keyboard goes from page to page. */
const whenLeft = (): Promise<unknown> =>
  Promise.race([
    new Promise((left) => addEventListener("blur", left, { once: true })),
    new Promise((resolve) => setTimeout(resolve, MOVES_WITHIN_MS)),
  ])

/**
 * Notes who has the keyboard, before a program's input takes it. `page` has it, as far as the main process has heard; when
 * nobody else does, it is the one that the input is for.
 */
export const keepKeyboard = (page: HTMLElement | undefined, isWindowFocused: boolean): void => {
  const last = performance.now() < strayUntil ? lastHolder : undefined
  strayUntil = Number.POSITIVE_INFINITY
  if (hasModal()) holder = focusedInModal()
  else if (document.hasFocus()) holder = focusedElement()
  else holder = page ?? (isWindowFocused ? last : focusedElement())
  lastHolder = holder
}

/** A dialog never lets it go. */
export const lendKeyboard = async (page: HTMLElement): Promise<boolean> => {
  if (hasModal()) return false
  if (page === document.activeElement) page.blur()
  const left = document.hasFocus() ? whenLeft() : undefined
  focus(page)
  await left
  return !hasModal()
}

export const returnKeyboard = async (): Promise<void> => {
  const element = holder as HTMLElement | null | undefined
  holder = undefined
  strayUntil = performance.now() + STRAYS_FOR_MS
  if (!element?.isConnected) return
  // Chromium took it without a word: the element still counts as the focused one.
  if (element === document.activeElement || element === focusedInModal()) element.blur()
  const left = element.localName === "controlledframe" ? whenLeft() : undefined
  focus(element)
  await left
}
