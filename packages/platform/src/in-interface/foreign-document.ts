import type { Point } from "@ferrune/engine"
import { isCommandKey } from "../shared/keyboard/command-key.ts"
import type { GuestNews } from "../shared/keyboard/guest-news.ts"
import { keepKeys } from "../shared/keyboard/kept-keys.ts"
import { isTaken } from "../shared/keyboard/taken-keys.ts"
import { menuTargetOf } from "../shared/menu-target.ts"

// Runs in frames of other origins in our documents, and in Chromium's print preview. What these leave to Chromium, it does to
// the whole window: it zooms that, opens others, and shows its own menu.

declare global {
  var ferruneKey: ((news: string) => void) | undefined
  /** The keyboard came here by right. Nothing when it has left since that was asked. */
  var ferruneLetIn: ((question: number, isLast: boolean) => "In" | "More" | undefined) | undefined
  var ferruneIsIn: (() => boolean) | undefined
}

/** The keyboard can come a moment before the press that brings it. */
const PRESSES_WITHIN_MS = 50
/** On its way out of a page it may leave once more, and forget what was pressed. */
const SETTLES_WITHIN_MS = 200
/** What had the keyboard hears that it leaves a moment before the document does. */
const LEAVES_WITHIN_MS = 50
/** A document that was busy hears of a press when the user may have turned elsewhere. */
const IS_FRESH_MS = 100
const ASKS_AGAIN_MS = 500

let press: { readonly target: EventTarget | undefined; readonly at: number } | undefined

const focusAgain = (last: EventTarget | undefined): void => {
  window.focus()
  for (let element = last; element instanceof HTMLElement; element = element.parentElement ?? undefined) {
    element.focus({ preventScroll: true })
    if (document.activeElement === element) return
  }
}

const tell = (news: GuestNews): void => globalThis.ferruneKey?.(JSON.stringify(news))
const isPreview = /^chrome(-untrusted)?:$/.test(location.protocol)

/** Also once the document is written anew, which loses it all listeners. */
const listen = <Type extends keyof WindowEventMap>(
  type: Type,
  hear: (event: WindowEventMap[Type]) => void,
  options: AddEventListenerOptions = { capture: true },
): void => {
  const add = () => addEventListener(type, hear, options)
  add()
  visualViewport?.addEventListener("ferrunerewritten", add)
}

listen("keydown", (event) => {
  // In the preview an arrow opens the list of a field.
  if (!event.isTrusted || !isCommandKey(event) || (isPreview && (isTaken(event) || event.key.startsWith("Arrow"))))
    return
  const { key, code, ctrlKey: control, shiftKey: shift, altKey: alt, metaKey: meta } = event
  const tellShortcut = () => tell({ shortcut: { key, code, control, shift, alt, meta } })
  // One that was taken from Chromium is sent here, and the document may use it first.
  if (isTaken(event)) return void setTimeout(() => event.defaultPrevented || tellShortcut())
  event.preventDefault()
  tellShortcut()
})

/** Where a menu opens in the extension's page that lies in our window, which may hold this one. */
const placeOf = ({ x, y }: Point): Point & { readonly page: string } => {
  let inner: Window = window
  const place = { x, y }
  for (; inner.parent !== top && inner.frameElement; inner = inner.parent) {
    const { left, top: above } = inner.frameElement.getBoundingClientRect()
    place.x += left
    place.y += above
  }
  return { ...place, page: inner.name }
}

/** Whatever Chromium's own menu offers, it does to the window and in the ordinary profile. */
const replaceMenu = (event: MouseEvent): void => {
  if (!event.isTrusted) return
  const isTaken = event.defaultPrevented
  event.preventDefault()
  if (isTaken || location.protocol !== "chrome-extension:") return
  // An event of ours tells at once whether the page has a menu of its own, wherever it stops it.
  event.stopImmediatePropagation()
  if (!event.composedPath()[0]?.dispatchEvent(new PointerEvent("contextmenu", event as PointerEventInit))) return
  // The menu takes the keyboard, and would lose it to what was pressed.
  press = undefined
  const target = menuTargetOf(event)
  tell({ menu: { ...target, ...placeOf(target) } })
}

if (!isPreview) {
  listen("contextmenu", replaceMenu)
  listen("wheel", (event) => event.ctrlKey && event.preventDefault(), { capture: true, passive: false })
}

/**
 * Chromium lets a frame take the keyboard for seconds after each press and each key in it. The frame hears only what is typed after
 * a press in it or after it was let in, until the keyboard leaves or a shortcut is pressed. All else is for others.
 */
const keepOut = (): void => {
  const keys = keepKeys(
    "Guest",
    (typed) => {
      since ||= typed.time
      tell({ typed })
      // The keyboard can be here without a word.
      if (!isJudged && !isControlLast) intrude()
    },
    () => {},
  )
  let isIn = false
  /** The keyboard is by right in this document, or in one within it. */
  let isHere = false
  let lastLeft: typeof press
  /** Chromium forgets what had the keyboard here once that leaves the document. */
  let forgotten: EventTarget | undefined
  let isJudged = false
  let question = 0
  let isTabLast = false
  /** When the keyboard came, by right or not. */
  let since = 0
  /** Control went down, and nothing since: the letters of shortcuts are taken before that, and only come up. */
  let isControlLast = false

  /** Under which the keys that waited are given. */
  let number = 0

  const enter = (): void => {
    isIn = true
    isHere = true
    isJudged = false
  }
  const letIn = (): void => {
    enter()
    number = keys.ask()
    while (!keys.answer(number, true));
  }
  const leave = (): void => {
    isIn = false
    question++
    keys.lose()
  }
  const intrude = (): void => {
    leave()
    isJudged = true
    ask(question)
  }
  const ask = (asked: number): void => {
    tell({ question: asked, since })
    // Chromium may not have moved the keyboard.
    setTimeout(() => asked === question && !isIn && document.hasFocus() && ask(asked), ASKS_AGAIN_MS)
  }
  const listenToUser = <Type extends keyof WindowEventMap>(type: Type, hear: (event: WindowEventMap[Type]) => void) =>
    listen(type, (event) => event.isTrusted && hear(event))

  globalThis.ferruneLetIn = (asked, isLast) => {
    if (asked !== question) return undefined
    if (!keys.isAsking() && !isIn) {
      number = keys.ask()
      if (document.activeElement === document.body) focusAgain(forgotten)
    }
    if (!isIn && !keys.answer(number, isLast)) return "More"
    enter()
    return "In"
  }
  globalThis.ferruneIsIn = () => isIn && document.hasFocus()
  visualViewport?.addEventListener("ferruneasked", (event) => isHere || event.preventDefault())
  listenToUser("pointerdown", (event) => {
    const pressedAt = Date.now() - performance.now() + event.timeStamp
    tell({ pressedAt })
    isJudged = false
    isTabLast = false
    if (Date.now() < pressedAt + IS_FRESH_MS) letIn()
    press = { target: event.composedPath()[0], at: event.timeStamp }
  })
  listenToUser("blur", ({ target, timeStamp }) => {
    if (target !== window) return
    since = 0
    const isWithin = document.hasFocus()
    isHere &&= isWithin
    leave()
    isJudged = false
    if (isWithin) return
    tell({ hasLeft: true })
    forgotten = lastLeft && timeStamp < lastLeft.at + LEAVES_WITHIN_MS ? lastLeft.target : undefined
    if (isTabLast) tell({ tabbedOutAt: Date.now() })
    else if (press && timeStamp < press.at + SETTLES_WITHIN_MS) setTimeout(focusAgain, 0, press.target)
  })
  listenToUser("focusout", (event) => {
    lastLeft = { target: event.composedPath()[0], at: event.timeStamp }
  })
  listenToUser("focus", ({ target, timeStamp }) => {
    if (target !== window) return
    since = Date.now()
    const isAfterPress = press !== undefined && timeStamp < press.at + SETTLES_WITHIN_MS
    setTimeout(() => !isIn && document.hasFocus() && intrude(), isAfterPress ? 0 : PRESSES_WITHIN_MS)
  })
  listenToUser("keydown", (event) => {
    isControlLast = /^(Control|Meta)$/.test(event.key)
    isTabLast = event.key === "Tab"
    keys.ownerOf(event)
  })
  listenToUser("keypress", keys.hearCharacter)
  listenToUser("keyup", (event) => {
    // The main process sends the frame out.
    if (isControlLast && event.code.startsWith("Key")) leave()
    keys.ownerOf(event)
  })
}

const { featurePolicy } = document as Document & { featurePolicy?: { allowsFeature: (name: string) => boolean } }
if (featurePolicy?.allowsFeature("focus-without-user-activation") === false) keepOut()
