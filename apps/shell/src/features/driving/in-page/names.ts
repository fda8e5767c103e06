/*
 * Finds a name for an element from its ARIA attributes, labels, content or title, and words to
 * describe it by. `nameOf` goes from the most explicit source to the least, and an empty string at
 * any step means that the next one is tried. `describe` joins the name with the role, while
 * `hintOf` stands apart and draws on attributes meant for programs.
 */
import { childrenOf, quote, squash, textOf } from "./elements.ts"
import { NAMED_BY_CONTENT, roleOf } from "./roles.ts"

/** What each element is called. */

const FIELDS = /^(input|textarea|select)$/
const WITHOUT_LABEL = /^(select|textarea|script|style)$/
/**
 * What a button without a value is called: an empty submit field becomes "Submit", while a plain
 * button has no such word.
 */
const BUTTONS: Record<string, string> = { button: "", submit: "Submit", reset: "Reset" }
const ICONS = /icon|ico-|fa-|material/i

const attribute = (element: Element, name: string): string => squash(element.getAttribute(name) ?? "", 100)

/**
 * Ids are looked up in the element's own root, since those within a shadow tree can't be found
 * from the document. An id that leads nowhere adds no text, and a detached root may lack
 * `getElementById`.
 */
const labelledBy = (element: Element): string => {
  const ids = element.getAttribute("aria-labelledby")?.trim().split(/\s+/) ?? []
  const root = element.getRootNode() as Document | ShadowRoot
  return squash(ids.map((id) => root.getElementById?.(id)?.textContent ?? "").join(" "), 100)
}

/** A label often holds its field, whose options and text are no part of the name. */
const labelText = (part: Node): string => {
  if (part.nodeType === Node.TEXT_NODE) return (part as Text).data
  if (WITHOUT_LABEL.test((part as Element).localName ?? "")) return ""
  return [...childrenOf(part as Element)].map(labelText).join("")
}

const fieldName = (field: HTMLInputElement): string => {
  // Hidden inputs have null here instead of an empty list.
  const labels = [...(field.labels ?? [])]
  const told = squash(labels.map(labelText).join(" "), 100)
  if (told !== "") return told
  if (field.localName === "input" && Object.hasOwn(BUTTONS, field.type))
    return squash(field.value || (BUTTONS[field.type] ?? ""), 100)
  const own = attribute(field, "placeholder") || attribute(field, "title")
  // Last comes a label without text, which may still have a title or hold a named picture.
  return own || squash(labels.map((label) => attribute(label, "title") || partName(label)).join(" "), 100)
}

const partName = (element: Element): string => {
  // Gives the first match in document order, whatever the order of the selectors.
  const part = element.querySelector("img[alt], svg title, [aria-label]")
  if (part === null) return ""
  return squash(part.getAttribute("alt") ?? part.getAttribute("aria-label") ?? part.textContent ?? "", 100)
}

const contentName = (element: Element): string => {
  const title = element.localName === "svg" ? element.querySelector(":scope > title") : null
  return title ? squash(title.textContent ?? "", 100) : textOf(element) || partName(element)
}

export const nameOf = (element: Element, role: string | null): string => {
  const told = labelledBy(element) || attribute(element, "aria-label")
  if (told !== "") return told
  if (FIELDS.test(element.localName)) return fieldName(element as HTMLInputElement)
  if (element.localName === "img") return attribute(element, "alt")
  // Content names only the roles listed for it; other elements go straight to their title.
  return (role !== null && NAMED_BY_CONTENT.has(role) && contentName(element)) || attribute(element, "title")
}

const iconOf = (element: Element): string | undefined => {
  for (const part of [element, ...element.querySelectorAll("svg, i, span, use")]) {
    // The class is read as an attribute because `className` of SVG elements is no string. The
    // `href` is for `use`, as in "#icon-cart".
    const words = [...(part.getAttribute("class")?.split(/\s+/) ?? []), part.getAttribute("href") ?? ""]
    const icon = words.find((word) => ICONS.test(word))
    if (icon !== undefined) return icon
  }
  return undefined
}

/** What an element without a name can be told by. */
export const hintOf = (element: Element): string => {
  const test = element.getAttribute("data-testid") ?? element.getAttribute("data-test")
  const name = element.getAttribute("name")
  const icon = iconOf(element)
  const parts = [test && `testid:${test}`, name && `name:${name}`, icon && `icon:${icon}`].filter(Boolean)
  const id = element.getAttribute("id")
  // The id counts only when nothing else is there, and at most two parts are kept: with a test id,
  // a name and an icon, the icon is dropped.
  const hint = parts.length === 0 && id ? `id:${id}` : parts.slice(0, 2).join("; ")
  return squash(hint, 120)
}

export const describe = (element: Element): string => {
  const role = roleOf(element)
  const name = nameOf(element, role)
  // Without a name even a known role is left out, as in `<div>`; with one it reads like button
  // "Save".
  return name === "" ? `<${element.localName}>` : `${role ?? element.localName} ${quote(name)}`
}
