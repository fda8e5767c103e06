/*
 * Paints the matches of a text search through the CSS highlight registry, and scrolls to one of
 * them on request. Marking replaces the list of matches that showing takes its index from, so an
 * index holds only until the next marking or clearing. The match shown last is remembered too,
 * because clearing can turn it into the selection.
 */
import type { Match } from "./find-text.ts"

export interface Marked {
  readonly count: number
  /** The first match that isn't scrolled past. */
  readonly ahead: number
}

export interface Marks {
  readonly mark: (text: string) => Marked
  /** Sets one match off from the others, and scrolls to it. */
  readonly show: (index: number) => void
  /**
   * With true, the match shown last becomes the selection, unless it lies in a form field.
   */
  readonly clear: (selectsShown: boolean) => void
}

/** Marks what a search found, without changing the document's nodes. Sent to pages as its text. */
export const makeMarks = (find: (text: string) => ReadonlyArray<Match>): Marks => {
  // Where a field can't make such ranges, its matches are still counted and scrolled to, but not
  // painted.
  type Field = { readonly createValueRange?: (start: number, end: number) => AbstractRange }
  const [ALL, SHOWN] = ["find-matches", "find-shown-match"]
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(
    `::highlight(${ALL}) { color: #000; background: #ff0 } ::highlight(${SHOWN}) { color: #000; background: #ff9632 }`,
  )
  let matches: ReadonlyArray<Match> = []
  let shown: Match | undefined
  // Reused for each measurement, so that a long list of matches doesn't leave a live range for
  // each.
  const range = new Range()

  // Ranges that follow the document would slow down each of its changes.
  const markOf = ({ from, to, start, end }: Match): AbstractRange | undefined =>
    from.node instanceof Text
      ? new StaticRange({ startContainer: from.node, startOffset: start, endContainer: to.node, endOffset: end })
      : (from.node as Field).createValueRange?.(start, end)

  const paint = (name: string, painted: ReadonlyArray<Match>): void =>
    void CSS.highlights.set(name, new Highlight(...painted.flatMap((match) => markOf(match) ?? [])))

  // The text may have become shorter since the search, and an offset past its end would throw. A
  // match that goes on into another node is measured in its first one only: from 8 in a text of
  // 10, the box covers 8 to 10.
  const boxOf = ({ from: { node }, to, start, end }: Match): DOMRect => {
    if (!(node instanceof Text)) return node.getBoundingClientRect()
    range.setStart(node, Math.min(start, node.length))
    range.setEnd(node, node === to.node ? Math.min(end, node.length) : node.length)
    return range.getBoundingClientRect()
  }

  // Innermost first, through slots and shadow hosts, as the page is laid out.
  const around = (node: Element | Text): ReadonlyArray<Element> => {
    const parent = node.assignedSlot ?? node.parentElement ?? (node.parentNode as ShadowRoot | null)?.host
    return parent ? [parent, ...around(parent)] : []
  }

  // A match in the summary can be seen while the details are closed, so they stay so.
  const unfold = (element: Element, inner: Element | undefined): void => {
    if (element instanceof HTMLDetailsElement && inner?.localName !== "summary") element.open = true
    if (element.getAttribute("hidden") === "until-found") element.removeAttribute("hidden")
  }

  /** How far to scroll so that a stretch that isn't seen whole comes to the middle. */
  const way = (start: number, size: number, seenStart: number, seenSize: number): number =>
    start >= seenStart && start + size <= seenStart + seenSize ? 0 : start + size / 2 - seenStart - seenSize / 2

  const scrollTo = (match: Match, scroller: Element | Window, seen: DOMRect): void => {
    const { x, y, width, height } = boxOf(match)
    // A match at 900 that is 20 high, in a window of 600, scrolls by 900 + 10 - 300 = 610.
    const [left, top] = [way(x, width, seen.x, seen.width), way(y, height, seen.y, seen.height)]
    if (left !== 0 || top !== 0) scroller.scrollBy({ left, top, behavior: "instant" })
  }

  const reveal = (match: Match): void => {
    const elements = around(match.from.node)
    // Comes before any scrolling, since folded content has no box to measure.
    for (const [at, element] of elements.entries()) unfold(element, elements[at - 1])
    // Only this way leads through the documents around a frame.
    if (window !== top) elements[0]?.scrollIntoView({ block: "nearest", behavior: "instant" })
    // From the inside out, measuring anew each time, as each scroll moves the match.
    for (const element of elements)
      if (element !== document.scrollingElement) scrollTo(match, element, element.getBoundingClientRect())
    scrollTo(match, window, new DOMRect(0, 0, innerWidth, innerHeight))
  }

  const select = ({ from, to, start, end }: Match): void => {
    if (from.node instanceof Text) getSelection()?.setBaseAndExtent(from.node, start, to.node, end)
  }

  return {
    mark: (text) => {
      matches = find(text)
      shown = undefined
      if (!document.adoptedStyleSheets.includes(sheet)) document.adoptedStyleSheets.push(sheet)
      CSS.highlights.delete(SHOWN)
      paint(ALL, matches)
      // Bottoms of -40, -5 and 120 give 2. With all matches scrolled past, or none found, -1
      // becomes 0.
      const ahead = matches.findIndex((match) => boxOf(match).bottom > 0)
      return { count: matches.length, ahead: Math.max(0, ahead) }
    },
    show: (index) => {
      shown = matches[index]
      if (shown === undefined) return
      paint(SHOWN, [shown])
      reveal(shown)
    },
    clear: (selectsShown) => {
      const last = shown
      matches = []
      shown = undefined
      for (const name of [ALL, SHOWN]) CSS.highlights.delete(name)
      document.adoptedStyleSheets = document.adoptedStyleSheets.filter((other) => other !== sheet)
      if (selectsShown && last) select(last)
    },
  }
}
