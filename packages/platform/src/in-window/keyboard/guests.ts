import { focus, focusAgain, focusedElement, focusModal, hasModal, viewGivenKeyboard } from "../boxes/modal.ts"
import { loadedDocument } from "../documents.ts"
import { frames, hasHadTurn } from "../pages/shown-frames.ts"
import { emit, register } from "../registry.ts"
import { arriveIn, hasLeft, noteGuest, noteLeaving, returnThere, tabOut, turnedTo, turnTo } from "./turned.ts"
import { begin, isFieldAwaited } from "./type-ahead.ts"

const TELLS_WITHIN_MS = 2_000
const POPUP_PATIENCE_MS = 300

/** What last had the keyboard in this window's own documents. */
let last: HTMLElement | undefined

export const isGuest = (view: Element | null | undefined): view is HTMLIFrameElement =>
  view?.matches(`iframe[allow$="focus-without-user-activation 'none'"]`) === true

/** The frame that has the keyboard and may not take it by itself: a mod's in one of our documents, or an extension's page in this one. */
const guest = (): HTMLIFrameElement | undefined => {
  const focused = focusedElement()
  return isGuest(focused) ? focused : undefined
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
  turnTo(undefined)
  return true
}

/** Follows what the user does in one of this window's own documents. */
export const watchActs = (target: Window): void => {
  const { document: inner, performance: clock } = target
  const act = ({ isTrusted, timeStamp }: Event) => {
    if (isTrusted) turnTo(undefined, Date.now() - clock.now() + timeStamp)
  }
  target.addEventListener("pointerdown", act, { capture: true })
  target.addEventListener("keydown", act, { capture: true })
  target.addEventListener("keydown", ({ isTrusted, key }) => {
    const hasLeft = () => inner.activeElement?.matches(":not(body, iframe)") !== true
    if (isTrusted && key === "Tab") setTimeout(() => hasLeft() && tabOut(Date.now()))
  })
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

const isTurnedTo = (name: string, frame = guest()): boolean =>
  turnedTo() === name || (frame !== undefined && turnedTo() === frame)

/**
 * Settles when all shown pages have told where the user pressed. One that hangs can't, though it has the keyboard as soon as it is
 * pressed: so that counts as pressed, if the keyboard has left the frame at all. A page could hang on purpose.
 */
const whenTold = async ({ guest: name, since }: Omit<Arrival, "page">): Promise<void> => {
  const isRight = isTurnedTo(name)
  if (isRight) noteGuest(name)
  const isLeft = isRight && hasLeft(since)
  // It closes as soon as the user turns elsewhere, and what is typed there waits meanwhile.
  const isPopup = isRight && guest()?.matches(".extension-popup") === true
  const shown = [...frames.values()].filter((page) => page.style.visibility === "visible")
  const late = new Promise<"Late">((resolve) =>
    setTimeout(resolve, isPopup ? POPUP_PATIENCE_MS : TELLS_WITHIN_MS, "Late"),
  )
  const hear = async (page: HTMLElement, told: Promise<unknown>) => {
    const isLate = (await Promise.race([told, late])) === "Late"
    if (isLate && !isPopup && (isLeft || !isTurnedTo(name))) turnTo(page)
  }
  await Promise.all(shown.map((page) => hear(page, hasHadTurn(page))))
}

interface Act {
  readonly at: number
  /** Of a page. */
  readonly frame?: string | undefined
  /** Of who isn't ours. */
  readonly guest?: string
}

interface Arrival {
  readonly guest: string
  readonly since: number
  /** The page that had the keyboard last, and since when. */
  readonly page: Act
}

/** Follows the keyboard to where it came by right. False when the frame that has it now has none. */
const settleTurn = (intruder: HTMLIFrameElement | undefined, { guest: name, since, page }: Arrival): boolean => {
  const before = frames.get(page.frame ?? "")
  if (before) arriveIn(before, page.at)
  if (intruder?.checkVisibility({ visibilityProperty: true })) arriveIn(name, since)
  // The document that it lies in wants so.
  if (intruder?.dataset.keyboard === "given") turnTo(name)
  delete intruder?.dataset.keyboard
  return !hasModal() && isTurnedTo(name, intruder)
}

/**
 * Chromium lets a frame take the keyboard for seconds after each press and key in it. What shows a picker ends that in the whole
 * window, and a field for text has none to show. Pages have their own.
 */
export const endPermissions = (): void => {
  if (navigator.userActivation.isActive) document.createElement("input").showPicker()
}

/** The page that the user last turned to, be it an extension's; nothing when that was one of our documents. */
export const pageTurnedTo = (): HTMLElement | undefined => {
  const turned = turnedTo()
  const owner = typeof turned === "string" ? viewGivenKeyboard() : turned
  return owner instanceof HTMLElement && owner.isConnected && !loadedDocument(owner) ? owner : undefined
}

/** A frame that isn't ours has the keyboard without a press in it. Unless that is its right, whoever should have it gets it back. */
const regain = (arrival: Arrival): boolean => {
  // Chromium may not have told yet that the keyboard came to it, or left.
  const intruder = guest()
  if (settleTurn(intruder, arrival)) return true
  // A mod gets a new frame instead, which has none.
  if (intruder?.ownerDocument !== document) intruder?.dispatchEvent(new Event("intruded"))
  else endPermissions()
  intruder?.blur()
  const owner = pageTurnedTo()
  if (hasModal()) focusModal()
  else if (owner && owner !== intruder) {
    returnThere()
    focusAgain(owner)
  } else {
    const isAwaited = isFieldAwaited()
    if (!isAwaited) begin()
    focus(ownHolder())
    if (!isAwaited) emit("keyboard.started")
  }
  return false
}

export const functions = register({
  "keyboard.left": ({ guest: name }: { guest: string }) => noteLeaving(name, () => guest() !== undefined),
  "keyboard.whenTold": whenTold,
  "keyboard.tabbed": ({ at, guest: from }: Act) => tabOut(at, from),
  "keyboard.regain": regain,
})
