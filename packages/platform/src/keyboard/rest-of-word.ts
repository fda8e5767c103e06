import { type CutWord, goesOn, PAUSE_MS } from "../shared/keyboard/cut-word.ts"
import type { HeldKey } from "../shared/keyboard/pressed-key.ts"

/** A user who types into nothing looks up in the end. */
const NOTICES_WITHIN_MS = 10_000

/** What is still typed of the last word that was cut off. */
export class RestOfWord {
  word: CutWord = { since: 0, until: 0 }
  #cutAt = 0
  /** When no document heard last whether it went on, which is no pause. */
  #deaf = { since: 0, until: 0 }

  /** Its field was typed into then, and got nothing from before `since`. */
  cut(time: number, since: number): void {
    if (time > this.word.until) this.#cutAt = time
    const last = this.#deaf.since <= time + PAUSE_MS ? Math.max(time, this.#deaf.until) : time
    const until = Math.max(this.word.until, last + PAUSE_MS)
    this.word = { since, until: Math.min(until, this.#cutAt + NOTICES_WITHIN_MS) }
  }

  /** The page that had the keyboard took no input until now. */
  missed(since: number): void {
    this.#deaf = { since, until: Date.now() }
    if (since <= this.word.until) this.cut(since, this.word.since)
  }

  /** What comes after a click or a shortcut is no rest of it. */
  end(): void {
    this.word = { ...this.word, until: 0 }
  }

  /** With each of its keys it goes on for longer. */
  has(key: HeldKey): boolean {
    const isRest = goesOn(this.word, key)
    if (isRest) this.cut(key.time, this.word.since)
    return isRest
  }
}
