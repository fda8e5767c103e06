import * as elements from "./elements.ts"
import { quote, squash } from "./elements.ts"
import * as fields from "./fields.ts"
import * as names from "./names.ts"
import * as roles from "./roles.ts"

/** The lines of an outline from top to bottom. Lists of their own travel faster than a tree. */
export interface FlatOutline {
  readonly lines: Array<string>
  readonly depths: Array<number>
  /** 1 for a named one, 2 for a structural one, 3 for both. */
  readonly kinds: Array<number>
  /** The iframes whose documents have to be read by themselves, by the place of their lines. */
  readonly frames: Record<number, string>
}

const UNSEEN = /^(script|style|noscript|template|head|meta|link)$/
const CONTROLS =
  "a[href], button, input:not([type=hidden]), select, textarea, summary, iframe, [contenteditable], [tabindex], [onclick], " +
  "[role=link], [role=button], [role=checkbox], [role=radio], [role=tab], [role=menuitem], [role=switch], [role=textbox], [role=combobox], [role=option]"
const TOLD_BY_VALUE = /^(textbox|combobox|listbox)$/
const [NAMED, STRUCTURAL] = [1, 2]
/** What lies deeper isn't read: the way there overflows the stack. */
const DEEPEST = 1000

let outline: FlatOutline = { lines: [], depths: [], kinds: [], frames: {} }
let withUrls = false

const add = (line: string, depth: number, kind = NAMED): void => {
  outline.lines.push(line)
  outline.depths.push(depth)
  outline.kinds.push(kind)
}

const lineOf = (element: Element, role: string, name: string, isTarget: boolean): string => {
  const isInteractive = roles.INTERACTIVE.has(role)
  const parts = [role]
  if (name !== "") parts.push(quote(name))
  if (isInteractive || isTarget) parts.push(`[ref=${elements.refOf(element)}]`)
  for (const state of fields.statesOf(element, role)) parts.push(`[${state}]`)
  const hint = name === "" && isInteractive ? names.hintOf(element) : ""
  if (hint !== "") parts.push(`[hint=${quote(hint)}]`)
  const value = fields.shownValue(element, role)
  return parts.join(" ") + (value === null ? "" : `: ${quote(value)}`)
}

const addOptions = (select: HTMLSelectElement, depth: number): void => {
  for (const { label, selected } of select.options)
    add(`option ${quote(squash(label, 80))}${selected ? " [selected]" : ""}`, depth)
}

/** What a page makes of other elements has its options, and often its field, within. */
const isToldByValue = (element: Element, role: string): boolean => TOLD_BY_VALUE.test(role) && fields.takesText(element)

/** `level` counts elements, `depth` lines. */
const walkInside = (element: Element, depth: number, level: number): void => {
  for (const child of elements.childrenOf(element)) walk(child, depth, level + 1)
}

/** Editors often have a frame of their own, whose whole document is the field. */
const walkBody = (body: Element, depth: number, level: number): void =>
  roles.isEditable(body) ? walk(body, depth, level) : walkInside(body, depth, level)

const addFrame = (frame: HTMLIFrameElement, depth: number, level: number): void => {
  if (!elements.isShownFrame(frame)) return
  const label = squash(frame.getAttribute("title") || frame.getAttribute("src") || "", 80)
  const inner = elements.documentOf(frame)
  if (inner === null) outline.frames[outline.lines.length] = elements.tokenOf(frame)
  add(`iframe ${quote(label)}`, depth, NAMED | STRUCTURAL)
  if (inner?.body) walkBody(inner.body, depth + 1, level + 1)
}

/** Leaves out texts that a name has told already. */
const dropTexts = (first: number): void => {
  const { lines, depths, kinds } = outline
  if (lines.slice(first).every((line) => line.startsWith("text: "))) lines.length = depths.length = kinds.length = first
}

const addElement = (element: Element, role: string, style: CSSStyleDeclaration, depth: number, level: number): void => {
  const isTarget = roles.isTarget(element, role, style)
  const isItem = isTarget && roles.ITEMS.has(role)
  const isNamedByContent = roles.NAMED_BY_CONTENT.has(role)
  const holdsControls =
    (isNamedByContent || isItem) && element.firstElementChild !== null && element.querySelector(CONTROLS) !== null
  const isContainer = roles.CONTAINERS.has(role) && holdsControls
  const ownName = isContainer ? "" : names.nameOf(element, role)
  const text = isItem && ownName === "" && !holdsControls ? elements.textOf(element) : ""
  const name = ownName || text
  // Such a picture only counts its visitors.
  if (role === "img" && name === "" && element.clientWidth === 1) return
  const isStructural = !isTarget && (roles.STRUCTURAL.has(role) || isContainer)
  const kind = (name === "" ? 0 : NAMED) | (isStructural ? STRUCTURAL : 0)
  add(lineOf(element, role, name, isTarget), depth, kind)
  const first = outline.lines.length
  if (withUrls && role === "link" && element.localName === "a")
    add(`/url: ${quote(squash((element as HTMLAnchorElement).href, 120))}`, depth + 1)
  if (element.localName === "select") addOptions(element as HTMLSelectElement, depth + 1)
  else if (!(isNamedByContent && !holdsControls) && !isToldByValue(element, role)) walkInside(element, depth + 1, level)
  if (text !== "" && !text.endsWith("…")) dropTexts(first)
}

const walk = (node: Node, depth: number, level: number): void => {
  if (node.nodeType === Node.TEXT_NODE) {
    const text = squash((node as Text).data, 160)
    if (text !== "") add(`text: ${quote(text)}`, depth)
    return
  }
  if (node.nodeType !== Node.ELEMENT_NODE || level > DEEPEST) return
  const element = node as Element
  if (UNSEEN.test(element.localName) || element.getAttribute("aria-hidden") === "true") return
  const style = elements.styleOf(element)
  if (!(elements.isShown(element, style) || fields.isStoodFor(element))) return
  const role = roles.roleOf(element, style)
  if (role === null || role === "generic" || role === "paragraph") walkInside(element, depth, level)
  else if (role === "iframe" && elements.isFrame(element)) addFrame(element as HTMLIFrameElement, depth, level)
  else addElement(element, role, style, depth, level)
}

/** Reads the document as an outline in which everything that can be acted on has a ref. */
export const read = (root: Element | null, urls: boolean): FlatOutline => {
  withUrls = urls
  outline = { lines: [], depths: [], kinds: [], frames: {} }
  const whole: Element | null = document.body ?? document.documentElement
  if (root !== null) walk(root, 0, 0)
  // A page that is being written anew has nothing yet.
  else if (whole !== null) walkBody(whole, 0, 0)
  return outline
}

export const readClosed = (): FlatOutline => {
  outline = { lines: [], depths: [], kinds: [], frames: {} }
  add(`document [ref=${elements.refOf(document.body)}] (closed until the user agrees: snapshot this ref to ask)`, 0)
  return outline
}
