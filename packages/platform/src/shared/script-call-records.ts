/** What a script calls. */
export interface Call {
  readonly id: number
  readonly tag: unknown
  readonly payload: unknown
}

/** What comes of a call, and of a script. */
export interface Answer {
  readonly value?: unknown
  readonly error?: string
  /** Why there is a result that can't be told. */
  readonly untold?: string
}
