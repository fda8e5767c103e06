import type { TillDocument, TillElement } from "../environment.ts"
import { esc, type Markup, withRows } from "../markup/html.ts"
import { morph, unchanged } from "./morph.ts"

/** What an element was last made to show. */
interface Drawing {
  readonly text: string
  readonly rows: ReadonlyMap<string, string>
}

const write = (element: TillElement, { text }: Markup, before: Drawing | undefined): Drawing => {
  const rows = new Map<string, string>()
  // A document in memory has no templates; it is drawn anew and its page compares the drawings.
  if (element.ownerDocument === undefined) {
    element.innerHTML = withRows(text, (_, row) => row)
    return { text, rows }
  }
  const markup = withRows(text, (key, row) => {
    rows.set(key, row)
    return before?.rows.get(key) === row ? unchanged(key) : row
  })
  morph(element as unknown as Element, markup, (key) => rows.get(esc(key)) ?? "")
  return { text, rows }
}

/** The till's root element: places that are each written only when their markup changed. */
export class DrawingRoot {
  readonly #document: TillDocument
  readonly #places = new Map<string, Drawing>()
  #inside: { readonly id: string; readonly drawing: Drawing } | undefined

  constructor(document: TillDocument) {
    this.#document = document
  }

  draw(id: string, content: Markup): void {
    const before = this.#places.get(id)
    if (before?.text === content.text) return
    const place = this.#document.getElementById(id)
    if (place === null) return
    this.#places.set(id, write(place, content, before))
    this.#inside = undefined
  }

  /** Writes one element inside a place, whose own drawing then no longer tells what is there. */
  redraw(id: string, content: Markup): boolean {
    const element = this.#document.getElementById(id)
    if (element === null) return false
    const before = this.#inside?.id === id ? this.#inside.drawing : undefined
    this.#inside = { id, drawing: write(element, content, before) }
    this.#places.clear()
    return true
  }

  /** The screen changed by other hands: compare all of it again. */
  forget(): void {
    this.#places.clear()
  }
}
