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

export interface Marked {
  readonly count: number
  /** The first match that isn't scrolled past. */
  readonly ahead: number
}
