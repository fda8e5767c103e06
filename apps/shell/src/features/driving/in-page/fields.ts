import { isVisible, squash, styleOf, wholeText } from "./elements.ts"
import { isEditable } from "./roles.ts"

/** What fields hold, and what state elements are in. */

const WITHOUT_TEXT = /^(checkbox|radio|button|submit|reset|image|file)$/
const PLAIN = /^(text|search|checkbox|radio|button|submit|reset|image|file|number|range)$/
const IS_SET = /^(time|date|datetime-local|month|week|number|range|color)$/
const SECRET = /\bcc-|card|cvc|cvv|security-code|password/i

const IS_BOX = /^(checkbox|radio)$/

export const inputOf = (element: Element): HTMLInputElement | undefined =>
  element.localName === "input" ? (element as HTMLInputElement) : undefined

const shownLabelOf = (element: Element): Element | undefined => [...(inputOf(element)?.labels ?? [])].find(isVisible)

/** Many pages hide these fields and draw something else in their place. */
export const isStoodFor = (element: Element): boolean => {
  const input = inputOf(element)
  if (input?.type === "file") return true
  const isClear = () => element.checkVisibility({ visibilityProperty: true })
  if (input !== undefined && IS_BOX.test(input.type)) return isClear() || shownLabelOf(input) !== undefined
  // Of lists and terminals. Other clear fields are traps, which only programs fill.
  return element.matches("input[role=combobox], textarea[aria-label]") && isClear()
}

const isMarked = (element: Element): boolean =>
  SECRET.test(["autocomplete", "name", "id"].map((name) => element.getAttribute(name) ?? "").join(" "))

/** Fields for passwords. Most pages have a button that shows what is in there, and makes them plain ones. */
const secrets = new Set<HTMLInputElement>()

export const isSensitive = (element: Element): boolean => {
  const input = inputOf(element)
  if (input?.type === "password") secrets.add(input)
  if (input !== undefined) return secrets.has(input) || isMarked(input)
  if (!(element as HTMLElement).isContentEditable) return false
  for (let at: Element | null = element; at !== null; at = at.parentElement) if (isMarked(at)) return true
  return false
}

/** Fields in which the page shows a password. */
export const shownSecrets = (): ReadonlyArray<Element> => {
  for (const input of document.querySelectorAll("input")) isSensitive(input)
  return [...secrets].filter(({ isConnected, type, value }) => isConnected && type !== "password" && value !== "")
}

/** The page itself does whatever editing there is. */
export const isEditedByPage = (element: Element): boolean =>
  (element as { editContext?: object | null }).editContext != null

export const takesText = (element: Element): boolean => {
  const input = inputOf(element)
  if (input !== undefined) return !WITHOUT_TEXT.test(input.type)
  return element.localName === "textarea" || (element as HTMLElement).isContentEditable || isEditedByPage(element)
}

const isTiny = (part: Element): boolean => Math.min(part.clientWidth, part.clientHeight) <= 3

/** Code editors draw their text themselves, and take what is typed through a field of a few pixels. */
export const servesEditor = (element: Element): boolean => {
  const parent = element.parentElement
  if (isEditedByPage(element)) return true
  if (element.localName !== "textarea" || parent === null) return false
  return isTiny(element) || (isTiny(parent) && styleOf(parent).overflow === "hidden")
}

/** What a person clicks in place of a field: its label, or the editor that it serves. */
export const standInOf = (element: Element): Element | undefined => {
  let around = servesEditor(element) ? element.parentElement : null
  while (around !== null && isTiny(around)) around = around.parentElement
  return around ?? shownLabelOf(element)
}

/** How much can be typed in place of what is selected: always something, so that a full field still refuses it. */
export const roomIn = (element: Element): number => {
  const { maxLength = -1, value, selectionStart, selectionEnd } = element as HTMLInputElement
  if (maxLength < 0) return Number.POSITIVE_INFINITY
  return Math.max(1, maxLength - value.length + (selectionEnd ?? 0) - (selectionStart ?? 0))
}

/** A form gives its field instead, if that has the name of a function. */
export const isDisabled = (element: Element): boolean =>
  Element.prototype.matches.call(element, ":disabled") || element.getAttribute("aria-disabled") === "true"

const levelOf = (element: Element): string | undefined => {
  const level = element.getAttribute("aria-level") ?? element.localName.slice(1)
  return /^\d{1,2}$/.test(level) ? `level=${level}` : undefined
}

export const statesOf = (element: Element, role: string): ReadonlyArray<string> => {
  const input = inputOf(element)
  const aria = (name: string) => element.getAttribute(`aria-${name}`)
  const isChecked = input !== undefined && IS_BOX.test(input.type) ? input.checked : aria("checked") === "true"
  const isSelected =
    (element.localName === "option" && (element as HTMLOptionElement).selected) || aria("selected") === "true"
  const details = element.localName === "summary" ? element.closest("details") : null
  const expanded = aria("expanded") ?? (details && String(details.open))
  return [
    isChecked && "checked",
    isDisabled(element) && "disabled",
    expanded !== null && (expanded === "true" ? "expanded" : "collapsed"),
    isSelected && "selected",
    role === "heading" && levelOf(element),
    input !== undefined && !PLAIN.test(input.type) && `type=${input.type}`,
    ((element as HTMLInputElement).required === true || aria("required") === "true") && "required",
  ].filter((state) => typeof state === "string")
}

const selectedOf = (select: HTMLSelectElement): string =>
  squash([...select.selectedOptions].map(({ label }) => label).join(", "), 80)

/** Null for what has no value to show. */
export const shownValue = (element: Element, role: string): string | null => {
  const input = inputOf(element)
  if (input !== undefined) {
    const isSecret = isSensitive(input)
    if (input.value === "" || WITHOUT_TEXT.test(input.type)) return null
    return isSecret ? "••••" : squash(input.value, 80)
  }
  if (element.localName === "textarea") return squash((element as HTMLTextAreaElement).value, 80) || null
  if (element.localName === "select") return selectedOf(element as HTMLSelectElement)
  if (role !== "textbox" || !isEditable(element)) return null
  const text = squash(wholeText(element), 80)
  return text !== "" && isSensitive(element) ? "••••" : text || null
}

export const isSeen = (element: Element) => isVisible(element) || isStoodFor(element)

export const hasNoText = (input: HTMLInputElement) => WITHOUT_TEXT.test(input.type)

export const modeOf = (element: Element) =>
  IS_SET.test(inputOf(element)?.type ?? "") ? ("set" as const) : ("type" as const)

/** An empty line keeps the place in rich text that has nothing. */
export const currentValue = (element: Element): string =>
  /^(input|textarea|select)$/.test(element.localName)
    ? (element as HTMLInputElement).value
    : wholeText(element).replace(/^\n$/, "")
