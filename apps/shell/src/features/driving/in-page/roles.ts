/*
 * Gives an element a role and tells whether a click on it means something. `roleOf` goes by the
 * `role` attribute first, then by the tag, and last by signs of clicking such as the cursor or
 * `tabindex`. `isTarget` covers the rest: elements whose role isn't interactive but which take
 * clicks all the same. The sets sort roles for whoever builds an outline from them.
 */
import { styleOf } from "./elements.ts"

/** What each element is to a person who uses the page. */

const setOf = (names: string): ReadonlySet<string> => new Set(names.split(" "))
/**
 * `clickable` is no ARIA role: `roleOf` gives it to elements that have no other role but take
 * clicks.
 */
export const INTERACTIVE = setOf(
  "link button textbox searchbox checkbox radio combobox listbox option slider spinbutton switch tab menuitem menuitemcheckbox menuitemradio treeitem clickable",
)
/**
 * The outline doesn't walk into these unless they hold controls, since the name already tells
 * their content.
 */
export const NAMED_BY_CONTENT = setOf(
  "link button heading option tab menuitem menuitemcheckbox menuitemradio treeitem switch clickable cell columnheader img",
)
export const STRUCTURAL = setOf(
  "list listitem table row group form navigation main banner contentinfo complementary region dialog alertdialog menu menubar tablist tabpanel tree grid article search toolbar",
)
/**
 * With controls inside, such a cell gets no name of its own, or its content would be told twice.
 */
export const CONTAINERS = setOf("cell columnheader")
/** A click means the whole of it. */
export const ITEMS = setOf("listitem row article gridcell rowheader")
const PARTS = "article, section, main, aside, nav"
/**
 * A null is an answer of its own, no role, while a type that isn't listed, such as `email`,
 * becomes a textbox.
 */
const BY_INPUT: Record<string, string | null> = {
  hidden: null,
  checkbox: "checkbox",
  radio: "radio",
  range: "slider",
  number: "spinbutton",
  search: "searchbox",
  button: "button",
  submit: "button",
  reset: "button",
  image: "button",
  file: "button",
}
const BY_NAME: Record<string, string> = {
  button: "button",
  summary: "button",
  textarea: "textbox",
  option: "option",
  h1: "heading",
  h2: "heading",
  h3: "heading",
  h4: "heading",
  h5: "heading",
  h6: "heading",
  nav: "navigation",
  main: "main",
  aside: "complementary",
  form: "form",
  search: "search",
  ul: "list",
  ol: "list",
  menu: "list",
  li: "listitem",
  table: "table",
  tr: "row",
  td: "cell",
  th: "columnheader",
  dialog: "dialog",
  fieldset: "group",
  article: "article",
  iframe: "iframe",
  frame: "iframe",
}

export const isEditable = (element: Element): boolean => {
  if (element.localName === "body" && element.ownerDocument.designMode === "on") return true
  // Looks only at the element itself, so what lies inside an editable one doesn't become a field
  // too.
  const editable = element.getAttribute("contenteditable")
  return editable === "" || editable?.toLowerCase() === "true"
}

const implicitRole = (element: Element): string | null => {
  switch (element.localName) {
    case "a":
    case "area":
      // Without `href` there is no role from the tag, but `roleOf` can still find the element
      // clickable.
      return element.hasAttribute("href") ? "link" : null
    case "input": {
      const type = (element.getAttribute("type") ?? "text").toLowerCase()
      // `hasOwn` keeps a type like "constructor" from finding what each object inherits.
      return Object.hasOwn(BY_INPUT, type) ? (BY_INPUT[type] ?? null) : "textbox"
    }
    case "select":
      return element.hasAttribute("multiple") ? "listbox" : "combobox"
    case "img":
      // An empty `alt` marks a decoration. A missing one gives null here, so that picture keeps
      // its role.
      return element.getAttribute("alt") === "" ? null : "img"
    case "header":
    case "footer":
      if (element.closest(PARTS) !== null) return null
      return element.localName === "header" ? "banner" : "contentinfo"
    default:
      if (Object.hasOwn(BY_NAME, element.localName)) return BY_NAME[element.localName] ?? null
      return isEditable(element) ? "textbox" : null
  }
}

/** They only hold rows, each of which is clicked by itself. */
const ROW_GROUPS = "thead, tbody, tfoot"

const isPointedAt = (element: Element, { cursor }: CSSStyleDeclaration): boolean => {
  if (element.hasAttribute("onclick")) return true
  // Of nested ones the outermost takes the click.
  const parent = element.parentElement?.closest(`:not(${ROW_GROUPS})`) ?? null
  // `cursor` is inherited, so everything inside a clickable card has the pointer as well. Only the
  // element whose parent lacks it counts.
  return cursor === "pointer" && (parent === null || styleOf(parent).cursor !== "pointer")
}

const takesClicks = (element: Element, style: CSSStyleDeclaration): boolean => {
  const tabindex = element.getAttribute("tabindex")
  // The null check is needed because `Number(null)` is 0, which would let in elements without a
  // `tabindex`. With -1 the cursor or `onclick` has to decide.
  return (tabindex !== null && Number(tabindex) >= 0) || isPointedAt(element, style)
}

/** Grids lead the keyboard from cell to cell, and headers sort. */
const isTakenInTable = (element: Element, role: string, { cursor }: CSSStyleDeclaration): boolean =>
  role === "columnheader"
    ? cursor === "pointer" || element.hasAttribute("tabindex") || element.hasAttribute("aria-sort")
    : role === "gridcell" && element.hasAttribute("tabindex")

/** People click rows, items and days of calendars too, whatever their role says. */
export const isTarget = (element: Element, role: string, style: CSSStyleDeclaration): boolean =>
  !INTERACTIVE.has(role) &&
  (isPointedAt(element, style) || INTERACTIVE.has(implicitRole(element) ?? "") || isTakenInTable(element, role, style))

export const roleOf = (element: Element, style = styleOf(element)): string | null => {
  // Of several roles the first counts: "Button link" gives "button". One with other characters,
  // like "doc-chapter", is passed over and the tag decides.
  const own = element.getAttribute("role")?.trim().split(/\s+/)[0]?.toLowerCase()
  if (own && /^[a-z]+$/.test(own) && own !== "presentation" && own !== "none") return own
  const isClickable = () => !element.matches(ROW_GROUPS) && takesClicks(element, style)
  return implicitRole(element) ?? (isClickable() ? "clickable" : null)
}
