import { loadedDocument } from "./documents.ts"
import { focusView, hasModal, lastGiven, viewGivenKeyboard } from "./modal.ts"
import { register } from "./registry.ts"
import { type HeardKey, opensField } from "./take-keys.ts"

/** Keys wait no longer for a shortcut of which nothing more is heard. */
const LONGEST_HOLD_MS = 8_000
/** A page that lost the keyboard to a field tells what it kept. */
const PAGE_TELLS_WITHIN_MS = 400
/** For a field that is looked for all the while. */
const FIELD_OPENS_WITHIN_MS = 5_000
const FIELD_RETURNS_WITHIN_MS = 300
const LOOK_MS = 16
const NAMED = /^(Backspace|Enter|Tab|Escape|ArrowUp|ArrowDown)$/

let held: Array<HeardKey> | undefined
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

/** The field may lie in this document, which is still on its way. */
export const awaitDocument = (isDrawn: Promise<unknown>): void => {
  drawn = isDrawn
}

const keyOf = (event: KeyboardEvent): HeardKey => {
  const { key, code, shiftKey: shift, metaKey: meta } = event
  const isSign = event.getModifierState("AltGraph")
  return { key, code, shift, meta, control: event.ctrlKey && !isSign, alt: event.altKey && !isSign }
}

const isBare = ({ control, meta, alt }: HeardKey): boolean => !control && !meta && !alt
const isText = (key: HeardKey): boolean => isBare(key) && [...key.key].length === 1
const isPaste = ({ key, control, meta }: HeardKey): boolean => (control || meta) && key.toLowerCase() === "v"

const focusedField = (): Element | undefined => {
  const focused = loadedDocument(document.activeElement)?.activeElement
  return focused?.matches("input[type=text]") ? focused : undefined
}

const fieldWithin = async (milliseconds: number): Promise<Element | undefined> => {
  const end = performance.now() + milliseconds
  while (!focusedField() && performance.now() < end) await new Promise((resolve) => setTimeout(resolve, LOOK_MS))
  return focusedField()
}

/** The shortcut gave an interface document the keyboard, which on a busy machine draws its field much later. */
const isFieldComing = (): boolean => lastGiven() !== givenBefore && viewGivenKeyboard() instanceof HTMLIFrameElement

/** Only fields are typed into: no button is pressed by a key from before it was there. False without a field. */
const type = async (key: HeardKey): Promise<boolean> => {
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
const release = async (kept: ReadonlyArray<HeardKey> = []): Promise<boolean> => {
  const keys = held
  if (keys === undefined) return false
  keys.splice(heldBeforePage, 0, ...kept)
  if (deadline === undefined) return true
  clearTimeout(deadline)
  deadline = undefined
  await drawn
  if (isFieldComing()) await fieldWithin(FIELD_OPENS_WITHIN_MS)
  else if (takenFrom?.isConnected && !focusedField()) focusView(takenFrom)
  takenFrom = undefined
  for (let key = keys.shift(); key; key = keys.shift()) if (!(await type(key))) keys.length = 0
  if (deadline === undefined) held = undefined
  return true
}

const holdFor = (milliseconds: number): void => {
  if (held === undefined) [givenBefore, heldBeforePage] = [lastGiven(), 0]
  held ??= []
  clearTimeout(deadline)
  deadline = window.setTimeout(release, milliseconds)
}

const hold = (): void => {
  isControlLast = false
  holdFor(LONGEST_HOLD_MS)
}

/** What is typed from now on waits for the field that a shortcut is about to open. */
const begin = (): void => {
  hold()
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

/** Text that is typed where no field is goes to the one that this element opens. Before the first click nobody has the keyboard. */
const starterFor = (target: Window, key: HeardKey): HTMLElement | undefined => {
  const typesText = isText(key) && key.key !== " "
  if (!typesText || target.document.activeElement?.matches("input, textarea, [contenteditable]")) return undefined
  const frames = target === window ? [...document.querySelectorAll("iframe")] : []
  const documents = [target.document, ...frames.map((frame) => frame.contentDocument)]
  return documents
    .map((inner) => inner?.querySelector<HTMLElement>("[data-typing-opens]"))
    .find((element) => element != null)
}

/** Whether a shortcut's field may still open. None does once the user has gone on to this document. */
const awaitsField = (target: Window): boolean => {
  const view = viewGivenKeyboard()
  const hasGoneOn =
    held?.length === 0 &&
    lastGiven() !== givenBefore &&
    view instanceof HTMLIFrameElement &&
    view.contentWindow === target
  return held !== undefined && !hasGoneOn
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
      const starter = awaitsField(target) ? undefined : starterFor(target, key)
      if (starter) {
        holdFor(FIELD_OPENS_WITHIN_MS)
        starter.click()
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
  "typing.hasField": () => focusedField() !== undefined,
  "typing.release": release,
})
