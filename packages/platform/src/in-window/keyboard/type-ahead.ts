import { goesOn, PAUSE_MS } from "../../shared/keyboard/cut-word.ts"
import { keepKeys, type TypedKey } from "../../shared/keyboard/kept-keys.ts"
import type { HeldKey } from "../../shared/keyboard/pressed-key.ts"
import { FIELD_LETTERS, opensField } from "../../shared/keyboard/taken-keys.ts"
import { focusView, hasModal, lastGiven, viewGivenKeyboard } from "../boxes/modal.ts"
import { loadedDocument } from "../documents.ts"
import { emit, register } from "../registry.ts"
import { completed, dropAccent, keepAccent } from "./cut-accent.ts"

/** Keys wait no longer for a shortcut of which nothing more is heard. */
const LONGEST_HOLD_MS = 4_500
/** For a field that is looked for all the while. */
const FIELD_OPENS_WITHIN_MS = 5_000
/** For one that a page took the keyboard from, which was shown just before: it takes it late, and gives it back at once. */
const FIELD_RETURNS_WITHIN_MS = 1_000
const LEAVES_WITHIN_MS = 300
const LOOK_MS = 16
/** JSON has no infinity. */
const NEVER = -1e9
const NAMED = /^(Backspace|Enter|Tab|Escape|ArrowUp|ArrowDown)$/

/** Those of this window's own documents. */
export const keys = keepKeys(
  "Interface",
  (key) => emit("keyboard.typed", key),
  (probe) => emit("keyboard.probe", probe),
)

/** What is typed waits for a field. */
let isAwaited = false
/** That field isn't there yet. */
let isOpening = false
/** What `lastGiven` told when the field was there. Another one only comes after a view was given the keyboard again. */
let givenWithField: string | undefined
let deadline: number | undefined
/** What `lastGiven` told when the last shortcut came. */
let givenBefore: string | undefined
/** Gets the keyboard back when no field comes. */
let takenFrom: HTMLElement | undefined
let drawn: Promise<unknown> | undefined
/** Control went down, and no document heard another key since. */
let isControlLast = false
/**
 * When text was last typed into a field here, or a field came for it, and nothing since that ends the typing. A word whose field is
 * gone goes on until the keyboard leaves.
 */
let textAt = NEVER
/** Typing has opened its field. Pressed again, the same element would close it. */
let isStarted = false

/** The field may lie in this document, which is still on its way. */
export const awaitDocument = (isDrawn: Promise<unknown>): void => {
  drawn = isDrawn
}

const isBare = ({ control, meta, alt }: HeldKey): boolean => !control && !meta && !alt
const isText = (key: HeldKey): boolean => isBare(key) && [...key.key].length === 1
const isPaste = ({ key, control, meta }: TypedKey): boolean => (control || meta) && key.toLowerCase() === "v"

const pause = () => new Promise((resolve) => setTimeout(resolve, LOOK_MS))

const focusedField = (): Element | undefined => {
  const focused = loadedDocument(document.activeElement)?.activeElement
  return focused?.matches("input[type=text]") ? focused : undefined
}

const fieldWithin = async (milliseconds: number): Promise<Element | undefined> => {
  const end = performance.now() + milliseconds
  while (!focusedField() && performance.now() < end) await pause()
  return focusedField()
}

/** Text that is typed where no field is goes to the one that this element opens. */
const starterIn = (inner: Document | null | undefined): HTMLElement | null | undefined =>
  inner?.querySelector<HTMLElement>("[data-typing-opens]")

const start = (starter: HTMLElement): void => {
  if (!isStarted) starter.click()
  isStarted = true
}

const shownStarter = () => starterIn(loadedDocument(viewGivenKeyboard() ?? null))

/** An interface document was given the keyboard, or will be, and on a busy machine draws its field much later. */
const isFieldComing = (): boolean => {
  const view = viewGivenKeyboard()
  if (view === undefined) return isStarted
  return view instanceof HTMLIFrameElement && (lastGiven() !== givenBefore || shownStarter() != null)
}

const giveBack = (isOver = !focusedField()): void => {
  isOpening = false
  if (isOver && takenFrom?.isConnected) focusView(takenFrom)
  takenFrom = undefined
}

/** Settles when there is a field to type into, or when none will come unless more is typed. Gives who has the keyboard then. */
const open = async (isTyped: boolean): Promise<"Field" | "Page" | "Nobody"> => {
  await drawn
  const wasThere = lastGiven() === givenWithField
  const end = performance.now() + (wasThere ? FIELD_RETURNS_WITHIN_MS : FIELD_OPENS_WITHIN_MS)
  while (isFieldComing() && !focusedField() && performance.now() < end) {
    const starter = shownStarter()
    if (starter && !isTyped) break
    if (starter) start(starter)
    await fieldWithin(starter ? end - performance.now() : LOOK_MS)
  }
  const owner = takenFrom
  giveBack()
  if (focusedField()) {
    givenWithField = lastGiven()
    textAt = Date.now()
    return "Field"
  }
  return owner === undefined && !document.hasFocus() ? "Page" : "Nobody"
}

/** Only fields are typed into: no button is pressed by a key from before it was there. False without a field. */
const typeKey = async (key: TypedKey): Promise<boolean> => {
  const pasted = isPaste(key) ? await navigator.clipboard.readText().catch(() => "") : undefined
  const field = await fieldWithin(FIELD_RETURNS_WITHIN_MS)
  if (!isText(key) && pasted === undefined && !(isBare(key) && NAMED.test(key.key))) return true
  const press = new KeyboardEvent("keydown", { key: key.key, shiftKey: key.shift, bubbles: true, cancelable: true })
  if (!field?.dispatchEvent(press)) return field !== undefined
  const text = isText(key) ? completed(key.key) : pasted
  if (text) field.ownerDocument.execCommand("insertText", false, text)
  else if (key.key === "Backspace") field.ownerDocument.execCommand("delete")
  return true
}

const type = async (typed: ReadonlyArray<TypedKey>): Promise<void> => {
  for (const key of typed) {
    textAt = isText(key) ? Date.now() : NEVER
    if (key.key === "Dead") await keepAccent(key)
    else if (!(await typeKey(key))) return
  }
}

/** The shortcut closed the field, and a page has the keyboard again. Until then every key still comes here. */
const leave = async (): Promise<void> => {
  textAt = NEVER
  giveBack(true)
  const end = performance.now() + LEAVES_WITHIN_MS
  while (document.hasFocus() && performance.now() < end) await pause()
}

/** What is typed from now on waits for the field that a shortcut is about to open. */
export const begin = (): void => {
  givenBefore = lastGiven()
  isAwaited = true
  isOpening = true
  givenWithField = undefined
  isStarted = false
  isControlLast = false
  dropAccent()
  keys.keep()
  clearTimeout(deadline)
  deadline = window.setTimeout(() => isFieldAwaited() && emit("keyboard.started"), LONGEST_HOLD_MS)
}

const release = (isLast = true): boolean => {
  const isDone = keys.release(isLast)
  if (!isDone) return false
  isAwaited = false
  clearTimeout(deadline)
  giveBack()
  return true
}

/** The application hears of its shortcut later, and opens the field later still. No page may hear what is typed until then. */
export const takeFromPage = (page: HTMLElement): void => {
  begin()
  takenFrom = page
  page.blur()
  window.focus()
}

/** A page that would get the keyboard back has to wait until the field had its chance. */
export const isKeptForField = (element: HTMLElement): boolean => {
  if (!isOpening || !isFieldAwaited() || element instanceof HTMLIFrameElement) return false
  takenFrom = element
  return true
}

export const isFieldAwaited = (): boolean => isAwaited && keys.isKeeping()

const isInField = ({ document }: Window): boolean =>
  document.activeElement?.matches("input, textarea, [contenteditable]") === true

/** Before the first click no element has the keyboard. */
const starterFor = (target: Window, key: HeldKey): HTMLElement | undefined => {
  if (!isText(key) || key.key === " " || isInField(target)) return undefined
  const frames = target === window ? [...document.querySelectorAll("iframe")] : []
  const documents = [target.document, ...frames.map((frame) => frame.contentDocument)]
  return documents.map(starterIn).find((element) => element != null) ?? undefined
}

const goesDown = (target: Window, event: KeyboardEvent): void => {
  if (keys.ownerOf(event) === "Nobody" || event.isComposing) return
  const key = keys.describe(event)
  if (!isText(key) && key.key !== "Shift") dropAccent()
  const isTyping = isInField(target) ? isText(key) : goesOn({ since: NEVER, until: textAt + PAUSE_MS }, key)
  textAt = isTyping ? Date.now() : NEVER
  isControlLast = /^(Control|Meta)$/.test(event.key) && !event.shiftKey && !event.altKey
  const isShortcut = opensField(key)
  const starter = isShortcut ? undefined : starterFor(target, key)
  if (!isShortcut && starter === undefined) return
  begin()
  if (starter === undefined) return
  keys.take(event)
  start(starter)
  emit("keyboard.started")
}

const comesUp = (event: KeyboardEvent): void => {
  // An extension takes these keys before any document hears them go down, and a busy document hears the next letters first.
  if (isControlLast && FIELD_LETTERS.includes(event.key.toLowerCase())) {
    begin()
    emit("keyboard.expected", keys.describe(event).time)
  }
  keys.ownerOf(event)
}

const typeCompleted = (event: KeyboardEvent): void => {
  const letter = event.isTrusted ? completed(event.key) : event.key
  if (letter === event.key) return
  event.preventDefault()
  event.view?.document.execCommand("insertText", false, letter)
}

/** Hears all keys of a document of this window before the document does. */
export const watchTyping = (target: Window): void => {
  const hear = (event: KeyboardEvent): void => {
    if (!event.isTrusted) return
    if (hasModal()) {
      // A question gets what is typed, and nothing that was meant for others.
      keys.release()
      keys.ownerOf(event)
    } else if (event.type === "keydown") goesDown(target, event)
    else comesUp(event)
  }
  for (const type of ["keydown", "keyup"] as const) target.addEventListener(type, hear, { capture: true })
  for (const hearCharacter of [keys.hearCharacter, typeCompleted])
    target.addEventListener("keypress", hearCharacter, { capture: true })
  for (const type of ["focus", "focusin", "blur", "focusout"])
    target.addEventListener(type, keys.hideAbsence, { capture: true })
  target.addEventListener("mousedown", keys.hideNothing, { capture: true })
  target.addEventListener("mousedown", () => {
    textAt = NEVER
  })
}

export const functions = register({
  "typing.begin": begin,
  /** When text was last typed whose field is gone, or going: a page that navigates can have the keyboard sooner. */
  "typing.cutAt": () => textAt,
  "typing.open": open,
  "typing.type": type,
  "typing.leave": leave,
  "typing.release": release,
})
