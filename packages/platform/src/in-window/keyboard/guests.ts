import { focus, focusAgain, focusedElement, focusModal, hasModal, viewGivenKeyboard } from "../boxes/modal.ts"
import { loadedDocument } from "../documents.ts"
import { frames } from "../pages/shown-frames.ts"
import { emit, register } from "../registry.ts"
import { begin, isFieldAwaited } from "./type-ahead.ts"

const TABS_WITHIN_MS = 1_000

/** What the user last did in this window's own documents. */
let acted = { at: 0, isTab: false }
/** What last had the keyboard in them. */
let last: HTMLElement | undefined

/** The frame in one of our documents that has the keyboard and may not take it by itself. */
const guest = (): HTMLIFrameElement | undefined => {
  const focused = focusedElement()
  return focused?.matches(`iframe[allow="focus-without-user-activation 'none'"]`)
    ? (focused as HTMLIFrameElement)
    : undefined
}

/** For a shortcut: such a frame has no say in it, nor gets what is typed next. */
export const sendGuestOut = (): boolean => {
  const left = guest()
  left?.blur()
  left?.ownerDocument.defaultView?.focus()
  return left !== undefined
}

export const watchActs = (target: Window): void => {
  const act = ({ isTrusted }: Event, isTab: boolean) => {
    if (isTrusted) acted = { at: Date.now(), isTab }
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
  const page = acted.at > since ? undefined : frames.get(frame ?? "")
  const isReached = page === undefined && acted.isTab && Date.now() < acted.at + TABS_WITHIN_MS
  const isBack = cameAt > Math.max(since, acted.at)
  if (isReached || isBack || intruder.dataset.keyboard === "given") {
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
