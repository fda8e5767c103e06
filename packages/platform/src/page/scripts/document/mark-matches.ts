/*
 * Searches the document's text, scrolls to a chosen match and works out which stretches of which
 * elements are to be painted; the painting itself happens elsewhere. A search replaces the list of
 * matches, and showing one picks it from that list, so an index counts only until the next search.
 * The style sheet that is in use from marking to clearing gives the two kinds of highlight their
 * colours.
 */
import { countDrawnText, type DrawnPlace } from "./drawn-places.ts"
import { findText, type Match } from "./find-text.ts"

export interface Marked {
  readonly count: number
  /** The first match that isn't scrolled past. */
  readonly ahead: number
}

/** Of an element's drawn text, or of a field's value. */
export interface Stretch {
  readonly start: number
  readonly end: number
  readonly isShown: boolean
}

export interface Marks {
  readonly mark: (text: string) => Marked
  /** Sets one match off from the others, and scrolls to it. */
  readonly show: (index: number) => void
  /** What is to be painted as JSON, and then the element of each. */
  readonly stretches: () => readonly [string, ...ReadonlyArray<Element>]
  readonly clear: (selectsShown: boolean) => void
}

/** Keeps what a search found, without changing the document's nodes. */
const makeMarks = (): Marks => {
  /** Each is a command of its own, so only those around the shown one are. */
  const MOST_PAINTED = 500
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(`
    ::spelling-error { color: #000; background: #ff0; text-decoration: none }
    ::grammar-error { color: #000; background: #ff9632; text-decoration: none }`)
  let matches: ReadonlyArray<Match> = []
  let shown: Match | undefined
  const range = new Range()

  // A match can span several nodes: the first counts from `match.start`, the last up to
  // `match.end`, and those between count whole. Text that has no drawn place or comes out empty is
  // dropped. A node that isn't text keeps the match's own offsets.
  const stretchesOf = (match: Match, placeOf: DrawnPlace): ReadonlyArray<Stretch & { element: Element }> =>
    match.nodes.flatMap((node) => {
      const isShown = match === shown
      if (!(node instanceof Text)) return { element: node, start: match.start, end: match.end, isShown }
      const start = placeOf(node, node === match.from.node ? match.start : 0)
      const end = placeOf(node, node === match.to.node ? match.end : node.length)
      const element = node.parentElement
      return element && start !== undefined && end !== undefined && start < end ? { element, start, end, isShown } : []
    })

  const boxOf = ({ from: { node }, to, start, end }: Match): DOMRect => {
    if (!(node instanceof Text)) return node.getBoundingClientRect()
    // The text may have become shorter since the search, and an offset beyond a node's end would
    // throw.
    range.setStart(node, Math.min(start, node.length))
    range.setEnd(node, node === to.node ? Math.min(end, node.length) : node.length)
    return range.getBoundingClientRect()
  }

  const around = (node: Element | Text): ReadonlyArray<Element> => {
    // Follows the tree as it is drawn: from slotted content to its slot, and from a shadow root to
    // its host.
    const parent = node.assignedSlot ?? node.parentElement ?? (node.parentNode as ShadowRoot | null)?.host
    return parent ? [parent, ...around(parent)] : []
  }

  const unfold = (element: Element, inner: Element | undefined): void => {
    // A match in the summary can be seen while the details are closed, so they stay as they are.
    if (element instanceof HTMLDetailsElement && inner?.localName !== "summary") element.open = true
    if (element.getAttribute("hidden") === "until-found") element.removeAttribute("hidden")
  }

  /** How far to scroll so that a stretch that isn't seen whole comes to the middle. */
  const way = (start: number, size: number, seenStart: number, seenSize: number): number =>
    start >= seenStart && start + size <= seenStart + seenSize ? 0 : start + size / 2 - seenStart - seenSize / 2

  // Measures the match anew for each scroller, as an inner one may just have moved it. With 800
  // pixels in sight, a match 20 high at 900 scrolls by 900 + 10 - 400 = 510.
  const scrollTo = (match: Match, scroller: Element | Window, seen: DOMRect): void => {
    const { x, y, width, height } = boxOf(match)
    const [left, top] = [way(x, width, seen.x, seen.width), way(y, height, seen.y, seen.height)]
    if (left !== 0 || top !== 0) scroller.scrollBy({ left, top, behavior: "instant" })
  }

  const reveal = (match: Match): void => {
    const elements = around(match.from.node)
    // Comes before any scrolling, since folded text has no box to scroll to.
    for (const [at, element] of elements.entries()) unfold(element, elements[at - 1])
    // Only this way leads through the documents around a frame.
    if (window !== top) elements[0]?.scrollIntoView({ block: "nearest", behavior: "instant" })
    for (const element of elements)
      if (element !== document.scrollingElement) scrollTo(match, element, element.getBoundingClientRect())
    scrollTo(match, window, new DOMRect(0, 0, innerWidth, innerHeight))
  }

  const select = ({ from, to, start, end }: Match): void => {
    if (from.node instanceof Text) getSelection()?.setBaseAndExtent(from.node, start, to.node, end)
  }

  return {
    mark: (text) => {
      matches = findText(text)
      shown = undefined
      if (!document.adoptedStyleSheets.includes(sheet)) document.adoptedStyleSheets.push(sheet)
      const ahead = matches.findIndex((match) => boxOf(match).bottom > 0)
      return { count: matches.length, ahead: Math.max(0, ahead) }
    },
    show: (index) => {
      shown = matches[index]
      if (shown) reveal(shown)
    },
    stretches: () => {
      // For a shown index of 600 this paints 350 to 849, and for 100 it paints 0 to 499.
      const first = Math.max(0, (shown ? matches.indexOf(shown) : 0) - MOST_PAINTED / 2)
      const placeOf = countDrawnText()
      const all = matches.slice(first, first + MOST_PAINTED).flatMap((match) => stretchesOf(match, placeOf))
      // The list of names keeps the elements out of the JSON. Both parts have the same order, so
      // the element at n + 1 belongs to stretch n.
      return [JSON.stringify(all, ["start", "end", "isShown"]), ...all.map(({ element }) => element)]
    },
    clear: (selectsShown) => {
      const last = shown
      matches = []
      shown = undefined
      document.adoptedStyleSheets = document.adoptedStyleSheets.filter((other) => other !== sheet)
      if (selectsShown && last) select(last)
    },
  }
}

ferrune.marks = makeMarks()
