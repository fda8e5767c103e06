/*
 * Searches the document's text and works out which stretches of it to paint. A search fills a
 * shared list of matches, showing picks one by its index and scrolls to it, and the stretches are
 * computed from both. Each search replaces the list and drops the shown match, so an index counts
 * only for the latest search.
 */
import type { Marks, Stretch } from "../../../shared/found-text.ts"
import { countDrawnText, type DrawnPlace } from "./drawn-places.ts"
import { findText, type Match } from "./find-text.ts"
import { boxOf, reveal } from "./reveal-match.ts"

/** Each is a command of its own, so only those around the shown one are. */
const MOST_PAINTED = 500

const stretchesOf = (
  match: Match,
  isShown: boolean,
  placeOf: DrawnPlace,
): ReadonlyArray<Stretch & { element: Element }> =>
  match.nodes.flatMap((node) => {
    if (!(node instanceof Text)) return { element: node, start: match.start, end: match.end, isShown }
    // A node between the first and the last is covered whole, from 0 to its length.
    const start = placeOf(node, node === match.from.node ? match.start : 0)
    const end = placeOf(node, node === match.to.node ? match.end : node.length)
    const element = node.parentElement
    return element && start !== undefined && end !== undefined && start < end ? { element, start, end, isShown } : []
  })

const select = ({ from, to, start, end }: Match): void => {
  if (from.node instanceof Text) getSelection()?.setBaseAndExtent(from.node, start, to.node, end)
}

/** Keeps what a search found, without changing the document's nodes. */
const makeMarks = (): Marks => {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(`
    ::spelling-error { color: #000; background: #ff0; text-decoration: none }
    ::grammar-error { color: #000; background: #ff9632; text-decoration: none }`)
  let matches: ReadonlyArray<Match> = []
  let shown: Match | undefined

  return {
    mark: (text) => {
      matches = findText(text)
      shown = undefined
      if (!document.adoptedStyleSheets.includes(sheet)) document.adoptedStyleSheets.push(sheet)
      // The first match whose box reaches below the window's top edge. When none does, the -1
      // becomes 0.
      const ahead = matches.findIndex((match) => boxOf(match).bottom > 0)
      return { count: matches.length, ahead: Math.max(0, ahead) }
    },
    show: (index) => {
      shown = matches[index]
      if (shown) reveal(shown)
    },
    stretches: () => {
      // With match 600 shown this is 350, so 350 to 849 are painted.
      const first = Math.max(0, (shown ? matches.indexOf(shown) : 0) - MOST_PAINTED / 2)
      const placeOf = countDrawnText()
      const painted = matches.slice(first, first + MOST_PAINTED)
      const all = painted.flatMap((match) => stretchesOf(match, match === shown, placeOf))
      // The list of names keeps the elements out of the JSON. They follow in the same order, so
      // the nth stretch belongs to the nth element.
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
