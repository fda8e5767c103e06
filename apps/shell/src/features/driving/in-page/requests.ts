/*
 * Carries out one request of the page driver within this document and answers with a plain object.
 * `answerRequest` passes it to `answer`, which picks a handler by `op`; whatever it doesn't name
 * goes to `act`, which first turns the ref into an element. A handler gives up by throwing through
 * `refuse` from however deep it is, and `answerRequest` turns that throw into a returned answer.
 * Handlers share state that lives in other modules: the refs and tokens of `elements`, and the
 * scroll flag of `places`, which is cleared when read.
 */
import type { PageRequest } from "../shared/page-request.ts"
import * as elements from "./elements.ts"
import { quote, squash, told, wholeText, windowOf } from "./elements.ts"
import * as fields from "./fields.ts"
import { describe } from "./names.ts"
import { read, readClosed } from "./outline.ts"
import * as places from "./places.ts"

/**
 * It returns `never`, so it can stand after `??` and leave the type without `undefined`.
 */
const refuse = (reason: "StaleRef" | "NotActionable" | "Invalid", message: string): never => {
  // A plain object, not an Error: `ok: false` is the mark by which `answerRequest` tells a refusal
  // from a failure.
  throw { ok: false, reason, message }
}

const elementOf = (ref: string): HTMLElement =>
  (elements.elementOf(ref) as HTMLElement | undefined) ??
  refuse(
    "StaleRef",
    `Ref ${ref} is not on this page (it is from an earlier snapshot or another page): take a new snapshot`,
  )

/** What a document without an address of its own can see belongs to the page that made it. */
const address = (): string => (location.protocol === "about:" ? origin : location.href)

const snapshot = ({ known, base, ref, urls, isClosed }: Extract<PageRequest, { readonly op: "snapshot" }>): object => {
  elements.forgetOthers(known, base)
  const root = ref === null ? null : elementOf(ref)
  // Has to be taken before the outline is read. The answer gives `told.next` as it stood before
  // and after, and taken later the two would be equal.
  const from = told.next
  const outline = isClosed ? readClosed() : read(root, urls)
  return { ok: true, address: address(), outline, from, next: told.next }
}

/**
 * `x` and `y` count from the corner of the frame's own document. For a frame at 100, 50 with a
 * border of 2 and no padding, the point 10, 20 inside becomes 112, 72 in the window that holds it.
 */
const throughFrame = (token: string, x: number, y: number, hit: boolean): object => {
  const frame =
    elements.frameOf(token) ??
    refuse("StaleRef", "The frame this ref is in has gone from the page: take a new snapshot")
  const point = places.bringIntoView(frame, { x, y })
  // Asked only after the scrolling, which changes what lies at the point. Without `hit` the frame
  // stands in for the answer, so both refusals below are passed over.
  const found = hit ? places.topmostAt(frame, point) : frame
  if (found === null) return refuse("NotActionable", `${describe(frame)} is scrolled out of view`)
  if (found !== frame) return refuse("NotActionable", `${describe(frame)} is covered by ${describe(found)}`)
  // `outward` goes on through the frames around this one, up to the window of this script. `moved`
  // comes last, when nothing more will scroll.
  return { ok: true, ...places.outward(frame, point), scrollX, scrollY, moved: places.moved() }
}

const staysHere = (point: { readonly x: number; readonly y: number }): object => {
  const frame = places.foreignFrameAt(point)
  return frame === null ? { ok: true } : refuse("NotActionable", `${describe(frame)} came under the pointer`)
}

const text = (ref: string | null, maxChars: number): object => {
  const root: Element | null = ref === null ? (document.body ?? document.documentElement) : elementOf(ref)
  const whole = root === null ? "" : wholeText(root)
  // With `maxChars` 5, "abcde" comes back whole and isn't truncated, while "abcdef" comes back as
  // "abcde" and is.
  return { ok: true, address: address(), text: whole.slice(0, maxChars), truncated: whole.length > maxChars }
}

/**
 * Conditions that are null count as met, and the others must hold together. The text of the page
 * is gathered only when a text is asked about.
 */
const check = (shown: string | null, gone: string | null, ref: string | null): object => {
  const onOneLine = (part: string) => squash(part, Number.POSITIVE_INFINITY).toLowerCase()
  const page = shown === null && gone === null ? "" : onOneLine(wholeText(document.body))
  // Not the `elementOf` of this module, which would refuse: here a ref that has gone only means
  // that the condition isn't met yet.
  const element = ref === null ? undefined : elements.elementOf(ref)
  const isDone =
    (shown === null || page.includes(onOneLine(shown))) &&
    (gone === null || !page.includes(onOneLine(gone))) &&
    (ref === null || (element !== undefined && fields.isSeen(element)))
  return { ok: true, done: isDone }
}

/** A letter does nothing on a button, and a blank presses it. */
const TAKES_KEYS =
  ":not(body, a, button, input, select, summary, [role]), [role=application], [role=document], [role=grid], [role=gridcell], [role=textbox]"

/** Within shadow trees, and within frames that this script can reach. */
const focusedIn = (from: Document | ShadowRoot): Element | null => {
  // For focus inside a shadow tree or an iframe this is just the host or the iframe, so the search
  // goes on within. A frame whose document can't be read is itself the result.
  const element = from.activeElement
  if (element?.shadowRoot?.activeElement) return focusedIn(element.shadowRoot)
  const inner = element && elements.isFrame(element) ? elements.documentOf(element as HTMLIFrameElement) : null
  return inner === null ? element : focusedIn(inner)
}

const focused = (): object => {
  const element = focusedIn(document)
  // A frame is left over here only when its document is out of reach. It is told by its token,
  // since nothing can be said of the field within.
  if (element === null || elements.isFrame(element)) {
    const frame = element && elements.tokenOf(element as HTMLIFrameElement)
    return { ok: true, sensitive: false, takes: null, frame }
  }
  // Text goes before keys: a plain focused `div` gives "Keys", but one that takes text gives
  // "Text".
  const takes = fields.takesText(element) ? "Text" : element.matches(TAKES_KEYS) ? "Keys" : null
  return { ok: true, sensitive: fields.isSensitive(element), takes, frame: null }
}

/** True when the page has taken the text. */
const paste = (element: Element, text: string): boolean => {
  const clipboardData = new DataTransfer()
  clipboardData.setData("text/plain", text)
  const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true, composed: true })
  // An event made by a script inserts nothing by itself. `dispatchEvent` returns false when a
  // listener called `preventDefault`, which is how a page shows that it handled the paste.
  return !element.dispatchEvent(event)
}

const insertText = (text: string, isAllowed: boolean): object => {
  const element = focusedIn(document) ?? document.documentElement
  // Asked again in each round of the recursion below, because the focus may by then have reached a
  // secret field.
  if (!isAllowed && fields.isSensitive(element)) {
    return refuse("NotActionable", `The focus has moved to ${describe(element)}: fill it by its ref`)
  }
  const fitting = text.slice(0, fields.roomIn(element))
  // Kept as a function so that nothing is edited before `takesText` has agreed. An empty text
  // deletes the selection, and counts as done even when there was nothing to delete.
  const edit = () =>
    fields.isEditedByPage(element)
      ? paste(element, fitting)
      : element.ownerDocument.execCommand(text === "" ? "delete" : "insertText", false, fitting) || text === ""
  // The selection stays in a field that lost the focus, which may be a secret one.
  if (!fields.takesText(element) || !edit()) {
    return refuse("Invalid", "Nothing that takes text has the focus: click a field first, or fill it by its ref")
  }
  // As keyboards on a screen do it: many pages look at their fields only when a key comes up.
  element.dispatchEvent(
    new KeyboardEvent("keyup", { key: "Unidentified", keyCode: 229, bubbles: true, composed: true }),
  )
  // With "123" and fields that have room for one character, the first round inserts "1" and leaves
  // "23" for the field that has the focus next. The rounds end when nothing is left or the focus
  // stays.
  const rest = text.slice(fitting.length)
  // A code may have a field for each digit, and each hands the focus on when it is full.
  return rest !== "" && focusedIn(document) !== element ? insertText(rest, isAllowed) : { ok: true }
}

/**
 * Setting a value or a choice from a script fires no events, so the page would not hear of it.
 */
const tellChange = (element: Element): void => {
  for (const type of ["input", "change"]) element.dispatchEvent(new Event(type, { bubbles: true }))
}

const selectOptions = (element: Element, values: ReadonlyArray<string>): object => {
  if (element.localName !== "select") return refuse("Invalid", `${describe(element)} is not a select`)
  const select = element as HTMLSelectElement
  const options = [...select.options]
  // The order is that of the options, not of `values`. A select that takes one option gets the
  // last match: asked for "b" and "a" among a, b, c, it ends on b.
  const chosen = options.filter(({ value, label }) => values.includes(value) || values.includes(label))
  if (chosen.length === 0) {
    const labels = options.slice(0, 20).map(({ label }) => quote(label))
    return refuse(
      "Invalid",
      `No option of ${describe(select)} matches ${values.join(", ")}: its options are ${labels.join(", ")}`,
    )
  }
  if (select.multiple) for (const option of options) option.selected = chosen.includes(option)
  else select.selectedIndex = options.indexOf(chosen.at(-1) as HTMLOptionElement)
  tellChange(select)
  return { ok: true }
}

const setValue = (element: HTMLElement, value: string): object => {
  if (fields.modeOf(element) !== "set") {
    return refuse("Invalid", `${describe(element)} takes typed text, not a set value`)
  }
  const input = element as HTMLInputElement
  input.focus()
  input.value = value
  tellChange(input)
  // Read back, because an input may alter what it is given: a date input is empty after a text
  // that is no date.
  return { ok: true, value: input.value }
}

/**
 * What is typed next replaces the selected content, so the old text need not be deleted first.
 */
const selectText = (element: HTMLElement): void => {
  if (/^(input|textarea)$/.test(element.localName)) (element as HTMLInputElement).select()
  else if (element.isContentEditable) windowOf(element).getSelection()?.selectAllChildren(element)
  else refuse("Invalid", `${describe(element)} cannot be typed into`)
}

const focus = (element: HTMLElement): object => {
  if (!places.isInView(element)) places.scrollTo(element, "center")
  const input = fields.inputOf(element)
  // These refusals stand before `focus()`, so that a field which can't be typed into doesn't take
  // the focus from another.
  if ((input !== undefined && fields.hasNoText(input)) || element.localName === "select") {
    return refuse("Invalid", `${describe(element)} cannot be typed into: click or select it instead`)
  }
  if ((element as HTMLInputElement).readOnly) {
    return refuse("Invalid", `${describe(element)} is read-only: click it instead`)
  }
  // A document that is a field as a whole has the focus with its window.
  if (element.localName === "body") windowOf(element).focus()
  element.focus()
  const mode = fields.servesEditor(element) ? "editor" : fields.modeOf(element)
  if (mode === "type") selectText(element)
  return { ok: true, sensitive: fields.isSensitive(element), mode }
}

const clickableIn = (target: Element): ReturnType<typeof places.clickable> => {
  // A target that is already in view stays where it is, which spares the page a needless scroll.
  if (!places.isInView(target)) places.scrollTo(target, "center")
  return places.clickable(target)
}

/**
 * Counted in the element's own window, unlike the point of `locate`, which is carried outward.
 */
const cornerOf = (element: Element): object => {
  const { x, y } = element.getBoundingClientRect()
  return { corner: { x, y } }
}

/** With what it lies in. */
const isAnimated = (element: Element): boolean =>
  document
    .getAnimations()
    .some(
      ({ effect, playState }) =>
        playState === "running" && (effect as KeyframeEffect | null)?.target?.contains(element),
    )

const locate = (element: HTMLElement): object => {
  // Throws away what earlier requests left in the flag, so that `moved` in the answer speaks of
  // this one alone.
  places.moved()
  if (!fields.isSeen(element)) return refuse("NotActionable", `${describe(element)} is hidden`)
  const standIn = fields.standInOf(element)
  const { width, height } = element.getBoundingClientRect()
  const hasSize = width > 0 && height > 0
  if (!hasSize && standIn === undefined) return refuse("NotActionable", `${describe(element)} has no size`)
  let point = hasSize ? clickableIn(element) : ""
  if (typeof point === "string" && standIn !== undefined) point = clickableIn(standIn)
  if (typeof point === "string") return refuse("NotActionable", `${describe(element)} is ${point}`)
  return { ok: true, ...point, ...cornerOf(element), moved: places.moved() }
}

const fieldOf = (element: HTMLElement): object => {
  const input = fields.inputOf(element)
  const isBox = input?.type === "checkbox" || input?.type === "radio"
  const kind = isBox ? input.type : element.localName === "select" ? "select" : fields.modeOf(element)
  return { ok: true, kind, checked: input?.checked ?? false, sensitive: fields.isSensitive(element) }
}

const act = (request: Extract<PageRequest, { readonly ref: string }>): object => {
  const element = elementOf(request.ref)
  // These also work on disabled elements, as they only read, scroll or choose options. Those after
  // the check below need an enabled one.
  switch (request.op) {
    case "readValue":
      return { ok: true, value: fields.currentValue(element) }
    case "field":
      return fieldOf(element)
    case "fileInput":
      if (fields.inputOf(element)?.type === "file") return { ok: true }
      return refuse("Invalid", `${describe(element)} is not a file input`)
    case "scrollInto":
      places.scrollTo(element, "center")
      return { ok: true }
    case "rect":
      // Scrolls first, because the box is measured afterwards and would otherwise be out of date.
      places.scrollTo(element, "nearest")
      return { ok: true, ...places.boxOf(element), scrollX, scrollY }
    case "corner":
      return { ok: true, ...cornerOf(element), isAnimated: isAnimated(element) }
    case "selectOptions":
      return selectOptions(element, request.values)
  }
  if (fields.isDisabled(element)) return refuse("NotActionable", `${describe(element)} is disabled`)
  switch (request.op) {
    case "setValue":
      return setValue(element, request.value)
    case "focus":
      return focus(element)
    case "locate":
      return locate(element)
  }
}

const answer = (request: PageRequest): object => {
  switch (request.op) {
    case "snapshot":
      return snapshot(request)
    case "throughFrame":
      return throughFrame(request.token, request.x, request.y, request.hit)
    case "staysHere":
      return staysHere(request)
    case "text":
      return text(request.ref, request.maxChars)
    case "check":
      return check(request.text, request.textGone, request.ref)
    case "address":
      return { ok: true, address: address() }
    case "focused":
      return focused()
    case "secrets":
      return { ok: true, secrets: fields.shownSecrets().map(places.inPage), density: places.density() }
    case "insertText":
      // Others who work in the page may have moved the focus since it was asked for.
      if (request.into !== null) focus(elementOf(request.into))
      return insertText(request.text, request.isAllowed)
    default:
      return act(request)
  }
}

/** Answers a request of the page driver. */
export const answerRequest = (request: PageRequest): object => {
  try {
    return answer(request)
  } catch (cause) {
    // Anything can be thrown, even undefined, hence the `?.`. What isn't a refusal is thrown on.
    if ((cause as { readonly ok?: boolean } | undefined)?.ok === false) return cause as object
    throw cause
  }
}
