/** A key that waits outside the page, with what it takes to send it there again. */
export interface HeldKey extends KeyPress {
  readonly keyCode: number
  readonly location: number
  readonly isRepeat: boolean
  /** Milliseconds since 1970. */
  readonly time: number
}

/** A key as a document heard it, with the members of its event that tell which one it was. */
export interface KeyPress {
  readonly key: string
  readonly code: string
  /** On a keyboard of any script, that of a letter tells the Latin one. */
  readonly keyCode?: number
  readonly control: boolean
  readonly shift: boolean
  readonly alt: boolean
  readonly meta: boolean
  /** Milliseconds since 1970; without it, the key went down just now. */
  readonly time?: number
}
