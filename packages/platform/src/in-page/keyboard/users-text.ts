import { isCommandKey } from "../../shared/keyboard/command-key.ts"
import { isTextField } from "../../shared/text-field.ts"
import type {} from "../driver/driver.ts"

const TYPES = /^(.|Enter|Backspace|Delete|Process|Unidentified)$/su
/** What is typed there is soon typed again. */
const BRIEF = /^(search|password)$/

/** What an editor shows in place of a text can't be edited. */
const holdsText = (node: Node): boolean => {
  if (isTextField(node)) return node.value.trim() !== ""
  if (node instanceof Text) return node.data.trim() !== ""
  return (!(node instanceof HTMLElement) || node.isContentEditable) && [...node.childNodes].some(holdsText)
}

/** The place of a text that no later document gets back: an editor, or a field of a frame within the page. */
const unsavedPlace = ([target]: ReadonlyArray<EventTarget>): HTMLElement | undefined => {
  if (isTextField(target)) return window === top || BRIEF.test(target.type) ? undefined : target
  let editor = target instanceof HTMLElement && target.isContentEditable ? target : undefined
  while (editor?.parentElement?.isContentEditable) editor = editor.parentElement
  return editor
}

/** The form that a navigation sends. */
const sentBy = (event: Event | undefined): Node | null => {
  const { sourceElement: source } = (event ?? {}) as Partial<NavigateEvent>
  return source instanceof HTMLButtonElement || source instanceof HTMLInputElement ? source.form : (source ?? null)
}

/**
 * Tells that the user has brought text into the document, in whatever way, and whether some is there that would be lost with
 * it. Gives what to call for each key of theirs.
 */
export const noteUsersText = (isUsersTurn: () => boolean): ((event: KeyboardEvent) => void) => {
  const { listen, unlisten, on, push } = ferrune
  const places = new Set<HTMLElement>()
  let isTold = false

  const note = (event: Event): void => {
    const place = unsavedPlace(event.composedPath())
    if (place) places.add(place)
    if (place && !isTold) {
      isTold = true
      push("unsavedText", true)
      // A frame hears of no other end when its page is led away.
      listen(window, "beforeunload", noteTaken)
    }
    if (ferrune.hasUsersText) return
    ferrune.hasUsersText = true
    push("touched", true)
  }

  /** Text also comes without a key: from the clipboard, by the mouse, or dictated. */
  const edit = (event: Event): void => {
    if (!event.isTrusted || !isUsersTurn() || !(event instanceof InputEvent)) return
    // What follows goes to the same place.
    watchEdits(unlisten)
    note(event)
  }
  const watchEdits = (change: typeof listen): void => {
    for (const type of ["beforeinput", "input"]) change(window, type, edit)
  }
  watchEdits(listen)
  listen(window, "focusin", () => watchEdits(listen))
  // Many an editor writes itself what comes, and has no other event follow.
  for (const type of ["paste", "drop"])
    listen(window, type, (event: Event) => {
      if (event.isTrusted && isUsersTurn() && unsavedPlace(event.composedPath())) note(event)
    })

  const noteTaken = (event?: Event): void => {
    const sent = sentBy(event)
    for (const place of places)
      if (!place.isConnected || !holdsText(place) || sent?.contains(place)) places.delete(place)
    if (isTold && places.size === 0) push("unsavedText", false)
    isTold = places.size > 0
    watchEdits(listen)
  }
  // Nobody can ask a document that is already on its way elsewhere.
  listen(navigation as EventTarget, "navigate", noteTaken)
  on("programActed", () => noteTaken())

  return (event) => {
    if (TYPES.test(event.key) && !isCommandKey(event)) note(event)
  }
}
