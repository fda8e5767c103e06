import {
  focus,
  focusAgain,
  focusedElement,
  focusModal,
  hasModal,
  lastGiven,
  viewGivenKeyboard,
} from "../boxes/modal.ts"
import { loadedDocument } from "../documents.ts"
import { coverOf } from "../pages/extension-pages.ts"
import { frames } from "../pages/shown-frames.ts"
import { emit, register } from "../registry.ts"
import { begin, isFieldAwaited } from "./type-ahead.ts"

const TABS_WITHIN_MS = 1_000

/** What the user last did in this window's own documents, and what `lastGiven` told then. */
let acted: { readonly at: number; readonly isTab: boolean; readonly given?: string | undefined } = {
  at: 0,
  isTab: false,
}
/** What last had the keyboard in them. */
let last: HTMLElement | undefined

/** The frame that has the keyboard and may not take it by itself: a mod's in one of our documents, or an extension's page in this one. */
const guest = (): HTMLIFrameElement | undefined => {
  const focused = focusedElement()
  return focused?.matches(`iframe[allow$="focus-without-user-activation 'none'"]`)
    ? (focused as HTMLIFrameElement)
    : undefined
}

export const focusedExtensionPage = (): HTMLIFrameElement | undefined => {
  const focused = guest()
  return focused?.ownerDocument === document ? focused : undefined
}

/** For a shortcut: a mod has no say in it, nor gets what is typed next. */
export const sendGuestOut = (): boolean => {
  const left = guest()
  if (left === undefined || left.ownerDocument === document) return false
  left.blur()
  left.ownerDocument.defaultView?.focus()
  return true
}

export const watchActs = (target: Window): void => {
  const act = ({ isTrusted }: Event, isTab: boolean) => {
    if (isTrusted) acted = { at: Date.now(), isTab, given: lastGiven() }
  }
  target.addEventListener("pointerdown", (event) => act(event, false), { capture: true })
  target.addEventListener("keydown", (event) => act(event, event.key === "Tab"), { capture: true })
  target.addEventListener("focusin", (event) => {
    const element = event.target as HTMLElement
    if (element.localName !== "iframe") last = element
  })
}

/** What had the keyboard before the interface's own view got it, or in that. */
const ownHolder = (): HTMLElement | undefined => {
  const view = viewGivenKeyboard()
  const given = loadedDocument(view ?? null)
  return given === undefined || last?.ownerDocument === given ? last : view
}

/**
 * A frame in one of our documents has the keyboard without a press in it. Unless the user came there by Tab, came back to the window,
 * or the document gave it, whoever should have it gets it back: this page, which has had it since then, or what the user turned to later.
 */
const regain = ({ frame, since, cameAt }: { frame?: string | undefined; since: number; cameAt: number }): boolean => {
  const intruder = guest()
  if (intruder === undefined) return false
  const page = acted.at > since ? undefined : (coverOf(frame ?? "") ?? frames.get(frame ?? ""))
  const isShown = intruder.checkVisibility({ visibilityProperty: true })
  const isReached = isShown && page === undefined && acted.isTab && Date.now() < acted.at + TABS_WITHIN_MS
  const isBack = cameAt > Math.max(since, acted.at)
  const isGiven = intruder === viewGivenKeyboard() && acted.given !== lastGiven()
  if (isReached || isBack || isGiven || intruder.dataset.keyboard === "given") {
    delete intruder.dataset.keyboard
    return true
  }
  intruder.dispatchEvent(new Event("intruded"))
  intruder.blur()
  if (hasModal()) focusModal()
  else if (page) focusAgain(page)
  else {
    const isAwaited = isFieldAwaited()
    if (!isAwaited) begin()
    focus(ownHolder())
    if (!isAwaited) emit("keyboard.started")
  }
  return false
}

export const functions = register({ "keyboard.regain": regain })
