import { loadedDocument } from "../../host/document/documents.ts"
import {
  focus,
  focusedElement,
  focusedInModal,
  hasModal,
  lastGiven,
  viewGivenKeyboard,
} from "../../host/document/modal.ts"
import { emit, register } from "../../host/document/registry.ts"
import { collectKeys, type ProgramKey } from "./collected-keys.ts"
import { heldKeyOf, timeOf } from "./held-key.ts"
import { isProbe } from "./probe-key.ts"
import { isFieldAwaited, isKeptForField } from "./type-ahead.ts"

/** A page tells late that it has the keyboard again. */
const NOTICED_WITHIN_MS = 300

/** Who gets the keyboard back. */
let holder: Element | null | undefined
let givenBefore: string | undefined
let returnedAt = Number.NEGATIVE_INFINITY

const keys = collectKeys(heldKeyOf, timeOf, (key) => emit("keyboard.stray", key))

const hear = (event: KeyboardEvent): void => {
  if (!event.isTrusted) return
  if (event.type === "keyup" && isProbe(event)) {
    event.stopImmediatePropagation()
    emit("keyboard.probe", { key: event.key, ...keys.typing() })
  } else if (!hasModal()) keys.ownerOf(event)
}

/** Hears all keys of a document of this window before the document does. */
export const watchLent = (target: Window): void => {
  for (const type of ["keydown", "keyup"] as const) target.addEventListener(type, hear, { capture: true })
  for (const type of ["focus", "focusin", "blur", "focusout"])
    target.addEventListener(type, keys.hideAbsence, { capture: true })
  target.addEventListener("mousedown", keys.hideNothing, { capture: true })
}

/**
 * Notes who has the keyboard, be it a page or somebody in this window's own documents, before a program's input takes it.
 * False while a field is just opening: what the user types for it comes first.
 */
export const keepKeyboard = (page: HTMLElement | undefined, key: ProgramKey | undefined): boolean => {
  if (isFieldAwaited()) return false
  givenBefore = lastGiven()
  holder = hasModal() ? focusedInModal() : (page ?? focusedElement())
  const home = page || hasModal() ? undefined : holder?.ownerDocument.defaultView
  keys.begin({ key, isBorrower: false, home })
  return true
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
export const isLent = (): boolean => keys.isLent() || performance.now() < returnedAt + NOTICED_WITHIN_MS

/** Gives who has it then. */
export const returnKeyboard = (): Element | null => {
  const element = (lastGiven() === givenBefore ? holder : openedMeanwhile()) as HTMLElement | null | undefined
  const focused = document.activeElement as HTMLElement | null
  holder = undefined
  returnedAt = performance.now()
  if (!element?.isConnected || isKeptForField(element)) return focused
  // The page would still count as the focused element, be it that Chromium took the keyboard without a word or that it goes
  // into another document.
  if (element === focused || element.ownerDocument !== document) focused?.blur()
  if (element === focusedInModal()) element.blur()
  focus(element)
  return element
}

register({
  "keyboard.expectKeys": keys.expect,
  "keyboard.releaseKeys": keys.release,
  "keyboard.takeBack": keys.leave,
})
