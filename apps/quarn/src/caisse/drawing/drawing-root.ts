import type { TillDocument, TillElement } from "../environment.ts"
import type { Markup } from "../markup/html.ts"
import { morph } from "./morph.ts"

const write = (element: TillElement, markup: string): void => {
  // A document in memory has no templates; it is drawn anew and its page compares the drawings.
  if (element.ownerDocument === undefined) element.innerHTML = markup
  else morph(element as unknown as Element, markup)
}

/** The till's root element: places that are each written only when their markup changed. */
export class DrawingRoot {
  readonly #document: TillDocument
  readonly #drawn = new Map<string, string>()

  constructor(document: TillDocument) {
    this.#document = document
  }

  draw(id: string, { text }: Markup): void {
    if (this.#drawn.get(id) === text) return
    const place = this.#document.getElementById(id)
    if (place === null) return
    write(place, text)
    this.#drawn.set(id, text)
  }

  /** Writes one element inside a place. */
  redraw(id: string, { text }: Markup): boolean {
    const element = this.#document.getElementById(id)
    if (element === null) return false
    write(element, text)
    this.forget()
    return true
  }

  /** The screen changed by other hands: compare it again. */
  forget(): void {
    this.#drawn.clear()
  }
}
