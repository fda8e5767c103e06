import { isCommandKey } from "../../shared/keyboard/command-key.ts"
import { focusedView } from "../covering.ts"
import { loadedDocument, loadedDocuments } from "../documents.ts"
import { themedElement } from "../edge.ts"
import { returnThere, turnedTo, turnTo } from "../keyboard/turned.ts"
import boxes from "./boxes.css" with { type: "css" }
import menus from "./menus.css" with { type: "css" }
import look from "./modal.css" with { type: "css" }

/** What the interface documents derive their colours from. A window without any keeps the sheet's own. */
const COLOURS = ["color-scheme", "--text", "--text-muted", "--line", "--accent", "--focus", "--palette"]

const wearTheme = ({ style }: HTMLElement): void => {
  const themed = themedElement()
  if (!themed) return
  const theme = getComputedStyle(themed)
  for (const name of COLOURS) style.setProperty(name, theme.getPropertyValue(name))
}

const makeRoot = (): ShadowRoot => {
  const holder = element("div", { className: "modals" })
  // Closed to everything else in the window: what is asked here has to be what the user reads.
  const made = holder.attachShadow({ mode: "closed" })
  made.adoptedStyleSheets = [look, boxes, menus]
  document.body.append(holder)
  return made
}

let root: ShadowRoot | undefined
let openCount = 0
let timesGiven = 0
let given: HTMLElement | undefined
/** What gets the keyboard once no dialog has it. */
let next: Element | null | undefined

/** Also within the interface's documents, which forget it as soon as a dialog covers them. */
export const focusedElement = (): Element | null => {
  return loadedDocuments().find((inner) => inner.hasFocus())?.activeElement ?? document.activeElement
}

export const focus = (element: Element | null | undefined): void => {
  const own = element?.ownerDocument.defaultView
  // A page that only seems to have the keyboard would not take it.
  if (element === document.activeElement && element !== focusedView()) (element as HTMLElement).blur()
  if (own !== window)
    own?.focus()
    // Without this, a page would still count as this document's focused element and couldn't be given the keyboard again.
  ;(element as HTMLElement | null | undefined)?.focus({ preventScroll: true })
  // An element's own focus stops at a frame and doesn't go on to where it was inside.
  loadedDocument(element ?? null)?.defaultView?.focus()
}

export const hasModal = (): boolean => openCount > 0

/** A page that fills the screen for a moment lies above all dialogs, and leaves it slowly. */
const COVERED_MS = 3_000
let coveredUntil = Number.NEGATIVE_INFINITY
export const expectCover = (): void => {
  coveredUntil = performance.now() + COVERED_MS
}
/** Whether the user may not see what is asked. */
export const mayBeCovered = (): boolean => performance.now() < coveredUntil

/** What has the keyboard in the dialogs. */
export const focusedInModal = (): Element | null => root?.activeElement ?? null

/** What gets it from them. */
export const focusedBeneathModals = (): Element | null | undefined => next

export const viewGivenKeyboard = (): HTMLElement | undefined => (given?.isConnected ? given : undefined)

/** Changes whenever a view is given the keyboard. */
export const lastGiven = (): string | undefined => document.documentElement.dataset.focusGiven

/** This view has the keyboard by right, be it that the user pressed there. */
export const noteGiven = (view: HTMLElement | undefined): void => {
  given = view
  // Tells an interface document that was just clicked that it loses the keyboard on purpose.
  document.documentElement.dataset.focusGiven = String(++timesGiven)
}

/** Gives a view the keyboard, at the element that had it last. */
export const focusView = (view: HTMLElement | undefined): void => {
  // One that only gets it back was turned to before.
  if (view !== turnedTo()) turnTo(view)
  noteGiven(view)
  // Nothing can be drawn above a page that fills the screen.
  if (view instanceof HTMLIFrameElement && document.fullscreenElement) document.exitFullscreen().catch(reportError)
  if (openCount > 0) next = view
  else focus(view)
}

/**
 * For a page from which Chromium took the keyboard without a word: it still counts as this document's focused element, and
 * would not take back what it seems to have.
 */
export const focusAgain = (page: HTMLElement): void => {
  page.blur()
  focusView(page)
}

/** What last had the keyboard in a dialog. */
let inModal: HTMLElement | undefined

export const focusModal = (): void => inModal?.focus()

// Nobody can turn to a page beneath a dialog: it was given the keyboard before, and takes it late.
addEventListener("blur", (event) => {
  const late = document.activeElement
  if (!event.isTrusted || event.target !== window || openCount === 0 || !late?.matches(".view:not(iframe)")) return
  event.stopImmediatePropagation()
  // While Chromium still moves the keyboard, it can't be moved on.
  setTimeout(() => {
    if (openCount === 0 || document.activeElement !== late) return
    ;(late as HTMLElement).blur()
    inModal?.focus()
  })
})

const put = <Made extends HTMLElement>(made: Made): Made => {
  wearTheme(made)
  root ??= makeRoot()
  root.append(made)
  return made
}

const attach = (className: string, open: boolean): HTMLDialogElement => put(element("dialog", { className, open }))

/** Lies above everything, also above a page that fills the screen, and out of the way of every click. */
export const createHint = (...children: ReadonlyArray<Node>): HTMLElement => {
  const hint = put(element("div", { className: "hint", role: "status", popover: "manual" }, ...children))
  hint.showPopover()
  return hint
}

/** Looks like a dialog and is shown at once, but leaves the keyboard where it is. */
export const createFloating = (className: string): HTMLElement => attach(className, true)

/**
 * A dialog above every view. While it is open it has the keyboard, and the application's shortcuts rest; then the view that
 * had the keyboard gets it back.
 */
export const createModal = (className: string): HTMLDialogElement => {
  const dialog = attach(className, false)
  dialog.addEventListener("keydown", (event) => {
    if (isCommandKey(event)) event.preventDefault()
  })
  dialog.addEventListener("focusin", ({ target }) => {
    inModal = target as HTMLElement
  })
  dialog.addEventListener("beforetoggle", ({ newState }) => {
    if (newState !== "open") return
    if (openCount === 0) next = focusedElement()
    openCount++
  })
  // It counts as open until it has given the keyboard back: an element that took that before would lose it again.
  dialog.addEventListener("close", () => {
    if (--openCount > 0) return
    returnThere()
    focus(next)
  })
  return dialog
}

export const element = <Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  properties: Partial<Omit<HTMLElementTagNameMap[Name], "style">>,
  ...children: ReadonlyArray<Node | string>
): HTMLElementTagNameMap[Name] => {
  const made = Object.assign(document.createElement(name), properties)
  made.append(...children)
  return made
}
