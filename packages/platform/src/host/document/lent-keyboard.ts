import type { HeldKey } from "../../page/scripts/keys.ts"
import { loadedDocument } from "./documents.ts"
import { focus, focusedElement, focusedInModal, hasModal, lastGiven, viewGivenKeyboard } from "./modal.ts"
import { pressTime } from "./press-time.ts"
import { isProbe } from "./probe-key.ts"
import { emit } from "./registry.ts"
import { holdForReturn, isKeptForField } from "./type-ahead.ts"

const NOTICED_WITHIN_MS = 300

/** Who gets the keyboard back. */
let holder: Element | null | undefined
let givenBefore: string | undefined
/** It may not have noticed yet that it has the keyboard again. */
let lastHolder: typeof holder
let noticedAt = 0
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
  time: pressTime(event.timeStamp),
})

addEventListener(
  "keydown",
  (event) => {
    if (event.timeStamp > strayUntil || hasModal() || !event.isTrusted) return
    event.preventDefault()
    event.stopImmediatePropagation()
    emit("keyboard.stray", describe(event))
  },
  { capture: true },
)

let probe = ""
addEventListener(
  "keyup",
  (event) => {
    if (!isProbe(event)) return
    event.stopImmediatePropagation()
    probe = event.key
  },
  { capture: true },
)
export const lastProbe = (): string => probe

/**
 * Notes who has the keyboard, before a program's input takes it. `page` has it, as far as the main process has heard; when
 * nobody else does, it is the one that the input is for.
 */
export const keepKeyboard = (page: HTMLElement | undefined, isWindowFocused: boolean): void => {
  const last = performance.now() < noticedAt ? lastHolder : undefined
  strayUntil = Number.POSITIVE_INFINITY
  givenBefore = lastGiven()
  holdForReturn()
  if (hasModal()) holder = focusedInModal()
  else if (document.hasFocus()) holder = focusedElement()
  else holder = page ?? (isWindowFocused ? last : focusedElement())
  lastHolder = holder
}

/** A dialog never lets it go. */
export const lendKeyboard = (page: HTMLElement): boolean => {
  if (hasModal()) return false
  if (page === document.activeElement) page.blur()
  focus(page)
  return true
}

/** Where the keyboard is in what the user opened: a frame that is blurred forgets its field. */
const openedMeanwhile = (): Element | undefined => {
  const view = viewGivenKeyboard()
  return loadedDocument(view ?? null)?.activeElement ?? view
}

/** A program has the keyboard, or had it just now. */
export const isLent = (): boolean => performance.now() < Math.max(strayUntil, noticedAt)

export const returnKeyboard = (): void => {
  const element = (lastGiven() === givenBefore ? holder : openedMeanwhile()) as HTMLElement | null | undefined
  holder = undefined
  if (!element?.isConnected || isKeptForField(element)) return
  // Chromium took it without a word: the element still counts as the focused one.
  if (element === document.activeElement || element === focusedInModal()) element.blur()
  focus(element)
}

/** The keyboard is where it was. */
export const settleKeyboard = (): void => {
  strayUntil = performance.now()
  noticedAt = strayUntil + NOTICED_WITHIN_MS
}
