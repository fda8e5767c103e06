import { loadedDocument } from "../../host/document/documents.ts"
import { focusView, hasModal, lastGiven, viewGivenKeyboard } from "../../host/document/modal.ts"
import { register } from "../../host/document/registry.ts"
import type { HeldKey } from "../scripts/keys.ts"
import { heldKeyOf } from "./held-key.ts"
import { opensField } from "./take-keys.ts"

/** Keys wait no longer for a shortcut of which nothing more is heard. */
const LONGEST_HOLD_MS = 8_000
/** A page that lost the keyboard to a field tells what it kept. */
const PAGE_TELLS_WITHIN_MS = 2_000
/** For a field that is looked for all the while. */
const FIELD_OPENS_WITHIN_MS = 5_000
const FIELD_RETURNS_WITHIN_MS = 300
const LEAVES_WITHIN_MS = 300
const LOOK_MS = 16
const NAMED = /^(Backspace|Enter|Tab|Escape|ArrowUp|ArrowDown)$/

let held: Array<HeldKey> | undefined
/** How many keys waited when the keyboard last went to a page. */
let heldBeforePage = 0
/** When the last shortcut came. */
let givenBefore: string | undefined
let deadline: number | undefined
/** Gets the keyboard back when no field comes. */
let takenFrom: HTMLElement | undefined
let drawn: Promise<unknown> | undefined
/** Control went down, and no document heard another key since. */
let isControlLast = false
/** The application hasn't heard of the last shortcut, and may still let go what waited for the one before. */
let isUnheard = false
/** Typing has opened its field. Pressed again, the same element would close it. */
let isStarted = false

/** The field may lie in this document, which is still on its way. */
export const awaitDocument = (isDrawn: Promise<unknown>): void => {
  drawn = isDrawn
}

const keyOf = (event: KeyboardEvent): HeldKey => {
  const isSign = event.getModifierState("AltGraph")
  return { ...heldKeyOf(event), ...(isSign && { control: false, alt: false }) }
}

const isBare = ({ control, meta, alt }: HeldKey): boolean => !control && !meta && !alt
const isText = (key: HeldKey): boolean => isBare(key) && [...key.key].length === 1
const isPaste = ({ key, control, meta }: HeldKey): boolean => (control || meta) && key.toLowerCase() === "v"

const focusedField = (): Element | undefined => {
  const focused = loadedDocument(document.activeElement)?.activeElement
  return focused?.matches("input[type=text]") ? focused : undefined
}

const fieldWithin = async (milliseconds: number): Promise<Element | undefined> => {
  const end = performance.now() + milliseconds
  while (!focusedField() && performance.now() < end) await new Promise((resolve) => setTimeout(resolve, LOOK_MS))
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

/** The shortcut gave an interface document the keyboard, which on a busy machine draws its field much later. */
const isFieldComing = (): boolean =>
  viewGivenKeyboard() instanceof HTMLIFrameElement && (lastGiven() !== givenBefore || shownStarter() != null)

/** Settles when there is a field to type into, or when none will come unless more is typed. */
const whenOpen = async (keys: ReadonlyArray<HeldKey>): Promise<void> => {
  const end = performance.now() + FIELD_OPENS_WITHIN_MS
  while (!focusedField() && performance.now() < end) {
    const starter = shownStarter()
    if (starter && keys.length === 0) return
    if (starter) start(starter)
    await fieldWithin(starter ? end - performance.now() : LOOK_MS)
  }
}

/** Only fields are typed into: no button is pressed by a key from before it was there. False without a field. */
const type = async (key: HeldKey): Promise<boolean> => {
  const pasted = isPaste(key) ? await navigator.clipboard.readText().catch(() => "") : undefined
  // A page that was shown just before takes the keyboard late, and gives it back at once.
  const field = await fieldWithin(FIELD_RETURNS_WITHIN_MS)
  const press = new KeyboardEvent("keydown", { key: key.key, shiftKey: key.shift, bubbles: true, cancelable: true })
  if (!field?.dispatchEvent(press)) return field !== undefined
  const text = isText(key) ? key.key : pasted
  if (text) field.ownerDocument.execCommand("insertText", false, text)
  else if (key.key === "Backspace") field.ownerDocument.execCommand("delete")
  return true
}

/** Types what waited here, and what a page kept before the keyboard left it. False when no field was awaited. */
const release = async (kept: ReadonlyArray<HeldKey> = []): Promise<boolean> => {
  const keys = held
  if (keys === undefined) return false
  keys.splice(heldBeforePage, 0, ...kept)
  if (deadline === undefined || isUnheard) return true
  clearTimeout(deadline)
  deadline = undefined
  await drawn
  if (isFieldComing()) await whenOpen(keys)
  else if (takenFrom?.isConnected && !focusedField()) focusView(takenFrom)
  takenFrom = undefined
  for (let key = keys.shift(); key; key = keys.shift()) if (!(await type(key))) keys.length = 0
  if (deadline === undefined) held = undefined
  return true
}

/** The shortcut closed the field, and a page has the keyboard again. Gives what was typed for it meanwhile. */
const leave = async (): Promise<ReadonlyArray<HeldKey>> => {
  clearTimeout(deadline)
  deadline = undefined
  if (takenFrom?.isConnected) focusView(takenFrom)
  takenFrom = undefined
  // Until then every key still comes here.
  const end = performance.now() + LEAVES_WITHIN_MS
  while (document.hasFocus() && performance.now() < end) await new Promise((resolve) => setTimeout(resolve, LOOK_MS))
  const keys = held ?? []
  held = undefined
  return keys
}

const holdFor = (milliseconds: number): void => {
  if (held === undefined) [givenBefore, heldBeforePage] = [lastGiven(), 0]
  held ??= []
  clearTimeout(deadline)
  deadline = window.setTimeout(() => {
    isUnheard = false
    void release()
  }, milliseconds)
}

const hold = (): void => {
  isControlLast = false
  isStarted = false
  isUnheard = true
  holdFor(LONGEST_HOLD_MS)
}

/** What is typed from now on waits for the field that a shortcut is about to open. */
const begin = (): void => {
  hold()
  isUnheard = false
  givenBefore = lastGiven()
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
  if (deadline === undefined || element instanceof HTMLIFrameElement) return false
  takenFrom = element
  return true
}

/** What is typed waits for a field that is just opening. */
export const isFieldAwaited = (): boolean => held !== undefined

/** Only what a page may still have kept is missing. */
const awaitPage = (): void => holdFor(PAGE_TELLS_WITHIN_MS)

const releaseIntoField = (): void => {
  if (deadline === undefined) return
  if (focusedField()) void release()
  else setTimeout(releaseIntoField, LOOK_MS)
}

/** Before the first click nobody has the keyboard. */
const starterFor = (target: Window, key: HeldKey): HTMLElement | undefined => {
  const typesText = isText(key) && key.key !== " "
  if (!typesText || target.document.activeElement?.matches("input, textarea, [contenteditable]")) return undefined
  const frames = target === window ? [...document.querySelectorAll("iframe")] : []
  const documents = [target.document, ...frames.map((frame) => frame.contentDocument)]
  return documents.map(starterIn).find((element) => element != null) ?? undefined
}

/** A field takes a moment to open after its shortcut. What is typed into an interface document meanwhile waits for it. */
export const watchTyping = (target: Window): void => {
  target.addEventListener(
    "keydown",
    (event) => {
      if (!event.isTrusted || event.isComposing || hasModal()) return
      const key = keyOf(event)
      isControlLast = /^(Control|Meta)$/.test(key.key) && !key.shift && !key.alt
      if (opensField(key)) return hold()
      const starter = held === undefined ? starterFor(target, key) : undefined
      if (starter) {
        holdFor(FIELD_OPENS_WITHIN_MS)
        isStarted = false
        start(starter)
        releaseIntoField()
      }
      if (held === undefined || !(isText(key) || isPaste(key) || (isBare(key) && NAMED.test(key.key)))) return
      event.preventDefault()
      event.stopImmediatePropagation()
      held.push(key)
    },
    { capture: true },
  )
  target.addEventListener("blur", () => {
    const count = held?.length ?? 0
    // On its way into a page, the focus still counts as this document's while the event lasts.
    setTimeout(() => {
      if (!document.hasFocus()) heldBeforePage = count
    })
  })
  // An extension takes these keys before any document hears them go down, and a busy document hears the next letters first.
  target.addEventListener("keyup", (event) => {
    if (event.isTrusted && isControlLast && /^[tlf]$/i.test(event.key) && !hasModal()) hold()
  })
}

register({
  "typing.begin": begin,
  "typing.awaitPage": awaitPage,
  "typing.leave": leave,
  "typing.release": release,
})
