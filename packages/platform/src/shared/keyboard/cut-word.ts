import type { HeldKey } from "./pressed-key.ts"

/**
 * A word whose field closed while it was typed. A user who doesn't look types on, and maybe presses Enter: the rest is
 * dropped. It ends with a pause. Both are milliseconds since 1970.
 */
export interface CutWord {
  readonly since: number
  readonly until: number
}

/** As long as that, it is one. */
export const PAUSE_MS = 500

const TYPES = /^(.|Enter|Tab|Backspace)$/u

export const goesOn = ({ since, until }: CutWord, { key, control, meta, alt, time }: HeldKey): boolean =>
  time >= since && time <= until && TYPES.test(key) && !control && !meta && !alt
