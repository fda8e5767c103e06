import type { Match } from "./find-text.ts"

/** One for all: every live range slows down changes of the document. */
const range = new Range()

export const boxOf = ({ from: { node }, to, start, end }: Match): DOMRect => {
  if (!(node instanceof Text)) return node.getBoundingClientRect()
  range.setStart(node, Math.min(start, node.length))
  range.setEnd(node, node === to.node ? Math.min(end, node.length) : node.length)
  return range.getBoundingClientRect()
}

const around = (node: Element | Text): ReadonlyArray<Element> => {
  const parent = node.assignedSlot ?? node.parentElement ?? (node.parentNode as ShadowRoot | null)?.host
  return parent ? [parent, ...around(parent)] : []
}

const unfold = (element: Element, inner: Element | undefined): void => {
  if (element instanceof HTMLDetailsElement && inner?.localName !== "summary") element.open = true
  if (element.getAttribute("hidden") === "until-found") element.removeAttribute("hidden")
}

/** How far to scroll so that a stretch that isn't seen whole comes to the middle. */
const way = (start: number, size: number, seenStart: number, seenSize: number): number =>
  start >= seenStart && start + size <= seenStart + seenSize ? 0 : start + size / 2 - seenStart - seenSize / 2

const scrollTo = (match: Match, scroller: Element | Window, seen: DOMRect): void => {
  const { x, y, width, height } = boxOf(match)
  const [left, top] = [way(x, width, seen.x, seen.width), way(y, height, seen.y, seen.height)]
  if (left !== 0 || top !== 0) scroller.scrollBy({ left, top, behavior: "instant" })
}

/** Unfolds and scrolls whatever keeps the match out of sight. */
export const reveal = (match: Match): void => {
  const elements = around(match.from.node)
  for (const [at, element] of elements.entries()) unfold(element, elements[at - 1])
  // Only this way leads through the documents around a frame.
  if (window !== top) elements[0]?.scrollIntoView({ block: "nearest", behavior: "instant" })
  for (const element of elements)
    if (element !== document.scrollingElement) scrollTo(match, element, element.getBoundingClientRect())
  scrollTo(match, window, new DOMRect(0, 0, innerWidth, innerHeight))
}
