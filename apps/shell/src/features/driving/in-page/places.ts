import { documentOf, windowOf } from "./elements.ts"
import { describe } from "./names.ts"

/** Where elements lie in the window of this frame, and what lies over them. */

interface Point {
  readonly x: number
  readonly y: number
}

interface Box extends Point {
  readonly width: number
  readonly height: number
}

let hasScrolled = false

export const scrollTo = (element: Element, block: "center" | "nearest"): void => {
  const corner = () => outward(element, element.getBoundingClientRect())
  const before = corner()
  element.scrollIntoView({ block, inline: block, behavior: "instant" })
  const { x, y } = corner()
  if (x !== before.x || y !== before.y) hasScrolled = true
}

/** Where an iframe's own document begins. */
const insetOf = (frame: Element): Point => {
  const style = windowOf(frame).getComputedStyle(frame)
  const sum = (...sizes: ReadonlyArray<string>) => sizes.reduce((total, size) => total + Number.parseFloat(size), 0)
  return {
    x: sum(style.borderLeftWidth, style.paddingLeft),
    y: sum(style.borderTopWidth, style.paddingTop),
  }
}

const frameAround = (element: Element): Element | null =>
  windowOf(element) === window ? null : windowOf(element).frameElement

/** A point of an iframe's document, in the window that holds the iframe. */
const inParent = (frame: Element, { x, y }: Point): Point => {
  const corner = frame.getBoundingClientRect()
  const inset = insetOf(frame)
  return { x: x + corner.x + inset.x, y: y + corner.y + inset.y }
}

/** A point of the element's window, as this frame's window counts it. */
export const outward = (element: Element, point: Point): Point => {
  const frame = frameAround(element)
  return frame === null ? point : outward(frame, inParent(frame, point))
}

/** Wholly, in the window of its frame and in those around it. */
export const isInView = (element: Element): boolean => {
  const isInside = (inner: Element, { x, y, width, height }: Box): boolean => {
    const { innerWidth, innerHeight } = windowOf(inner)
    if (x < 0 || y < 0 || x + width > innerWidth || y + height > innerHeight) return false
    const frame = frameAround(inner)
    return frame === null || isInside(frame, { ...inParent(frame, { x, y }), width, height })
  }
  return isInside(element, element.getBoundingClientRect())
}

export const topmostAt = (element: Element, { x, y }: Point): Element | null => {
  let found = element.ownerDocument.elementFromPoint(x, y)
  while (found?.shadowRoot) {
    const inner = found.shadowRoot.elementFromPoint(x, y)
    if (inner === null || inner === found) break
    found = inner
  }
  return found
}

/** A click in another document stays there, whatever holds that document. */
const HOLDS_DOCUMENT = /^(iframe|frame|fencedframe|object|embed)$/

/** What a node is drawn in: a slot, when the element around it has a shadow tree. */
const aroundOf = (node: Node): Node | null =>
  (node as Element).assignedSlot ?? node.parentNode ?? (node as ShadowRoot).host ?? null

const isWithin = (node: Node, element: Element): boolean => {
  for (let at: Node | null = node; at !== null; at = aroundOf(at)) if (at === element) return true
  return false
}

const leadsTo = (found: Element, element: Element): boolean => {
  if (HOLDS_DOCUMENT.test(found.localName)) return false
  // Of a text in a slot Chromium names the element that it was written in.
  const texts = found.shadowRoot ? [...found.childNodes].filter(({ nodeType }) => nodeType === Node.TEXT_NODE) : []
  if ([found, ...texts].some((node) => isWithin(node, element))) return true
  // A click on its label is one on the field.
  return found.closest("label")?.control === element
}

/** What a click there would hit instead, in the element's document or in one around it. */
const coverAt = (element: Element, point: Point): Element | null => {
  const found = topmostAt(element, point)
  return found === null || leadsTo(found, element) ? coverAround(element, point) : found
}

const coverAround = (element: Element, inside: Point): Element | null => {
  const frame = frameAround(element)
  if (frame === null) return null
  const point = inParent(frame, inside)
  const found = topmostAt(frame, point)
  return found === null || found === frame ? coverAround(frame, point) : found
}

const centreOf = ({ x, y, width, height }: DOMRect): Point => ({ x: x + width / 2, y: y + height / 2 })

/** Of a link over two lines, the middle may be no part. A label begins with what is drawn for its field, and may hold links. */
const centresOf = (element: Element): ReadonlyArray<Point> => {
  const box = element.getBoundingClientRect()
  const start = new DOMRect(box.x, box.y, Math.min(box.width, box.height), box.height)
  return [element.localName === "label" ? start : box, ...element.getClientRects()].map(centreOf)
}

const isSeen = (element: Element, { x, y }: Point): boolean => {
  const { innerWidth, innerHeight } = windowOf(element)
  return x >= 0 && y >= 0 && x < innerWidth && y < innerHeight
}

/** A point where a click reaches the element, or why there is none. */
export const clickable = (element: Element): Point | string => {
  const free = () => centresOf(element).find((point) => isSeen(element, point) && coverAt(element, point) === null)
  const point = free()
  if (point !== undefined) return outward(element, point)
  // It may have been scrolled away inside a part of the page.
  scrollTo(element, "center")
  const later = free()
  if (later !== undefined) return outward(element, later)
  const centre = centreOf(element.getBoundingClientRect())
  if (!isSeen(element, centre)) return "scrolled out of view"
  const cover = coverAt(element, centre)
  return `covered by ${cover === null ? "something" : describe(cover)}`
}

/** A frame of another site cannot scroll the windows around it. */
export const bringIntoView = (frame: Element, inside: Point): Point => {
  if (isSeen(frame, inParent(frame, inside))) return inParent(frame, inside)
  scrollTo(frame, "nearest")
  const { x, y } = inParent(frame, inside)
  if (isSeen(frame, { x, y })) return { x, y }
  hasScrolled = true
  const { innerWidth, innerHeight } = windowOf(frame)
  windowOf(frame).scrollBy({ left: x - innerWidth / 2, top: y - innerHeight / 2, behavior: "instant" })
  return inParent(frame, inside)
}

/** Whether anything was scrolled since this was last asked: the window takes a moment to lead clicks elsewhere. */
export const moved = (): boolean => {
  const was = hasScrolled
  hasScrolled = false
  return was
}

/** The frame of another site that a click there, in this frame's window, would go to. */
export const foreignFrameAt = (point: Point, within: Document = document): Element | null => {
  const found = topmostAt(within.documentElement, point)
  if (found === null || !HOLDS_DOCUMENT.test(found.localName)) return null
  const inner = documentOf(found as HTMLIFrameElement)
  const corner = inParent(found, { x: 0, y: 0 })
  return inner === null ? found : foreignFrameAt({ x: point.x - corner.x, y: point.y - corner.y }, inner)
}

export const boxOf = (element: Element) => {
  const { x, y, width, height } = element.getBoundingClientRect()
  return { ...outward(element, { x, y }), width, height }
}

/** As it lies in the whole page, wherever that is scrolled to. */
export const inPage = (element: Element) => {
  const { x, y, ...size } = boxOf(element)
  return { x: x + scrollX, y: y + scrollY, ...size }
}

/** How many pixels a picture has for each of the page's. */
export const density = (): number => devicePixelRatio * (visualViewport?.scale ?? 1)
