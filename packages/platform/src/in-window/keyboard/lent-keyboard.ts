import {
  focus,
  focusedBeneathModals,
  focusedElement,
  focusedInModal,
  hasModal,
  lastGiven,
  viewGivenKeyboard,
} from "../boxes/modal.ts"
import { loadedDocument } from "../documents.ts"
import { register } from "../registry.ts"
import { isFieldAwaited, isKeptForField, keys } from "./type-ahead.ts"

/** A page tells late that it has the keyboard again. */
const NOTICED_WITHIN_MS = 300

/** The first of them that is still there gets the keyboard back. */
let holders: ReadonlyArray<Element | null | undefined> = []
let givenBefore: string | undefined
let returnedAt = Number.NEGATIVE_INFINITY

/**
 * Notes what has the keyboard, a page or an element of this window's own documents, before a program's input takes it.
 * False while a field is just opening: what the user types for it comes first.
 */
export const keepKeyboard = (page: HTMLElement | undefined): boolean => {
  if (isFieldAwaited()) return false
  givenBefore = lastGiven()
  holders = hasModal() ? [focusedInModal(), focusedBeneathModals()] : [page ?? focusedElement()]
  keys.lend({ isBorrower: false, home: page || hasModal() ? undefined : holders[0]?.ownerDocument.defaultView })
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
  const holder = holders.find((element) => element?.isConnected)
  const element = (lastGiven() === givenBefore ? holder : openedMeanwhile()) as HTMLElement | null | undefined
  const focused = document.activeElement as HTMLElement | null
  holders = []
  returnedAt = performance.now()
  if (!element?.isConnected || isKeptForField(element)) return focused
  // The page would still count as the focused element, be it that Chromium took the keyboard without a word or that it goes
  // into another document.
  if (element === focused || element.ownerDocument !== document) focused?.blur()
  if (element === focusedInModal()) element.blur()
  focus(element)
  return element
}

export const functions = register({ "keyboard.releaseKeys": keys.release, "keyboard.takeBack": keys.leave })
