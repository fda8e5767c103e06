import { type CutWord, goesOn, PAUSE_MS } from "../shared/keyboard/cut-word.ts"
import type { HeldKey } from "../shared/keyboard/pressed-key.ts"

/** A user who types into nothing looks up in the end. */
const NOTICES_WITHIN_MS = 10_000

/** What is still typed of the last word that was cut off. */
export class RestOfWord {
  word: CutWord = { since: 0, until: 0 }
  #endedAt = 0
  #cutAt = 0
  /** When no document heard last whether it went on, which is no pause. */
  #deaf = { since: 0, until: 0 }

  /** Its field is gone, and was typed into then. */
  cut(time: number): void {
    if (time > this.#endedAt) this.#goOn(time)
  }

  /** The page that had the keyboard took no input until now. */
  missed(since: number): void {
    this.#deaf = { since, until: Date.now() }
    if (since <= this.word.until) this.#goOn(since)
  }

  /** A click or a shortcut begins another one. What is typed for that may bear an earlier time than the shortcut. */
  end(time: number, since = time): void {
    this.#endedAt = time
    this.word = { since, until: 0 }
  }

  /** With each of its keys it goes on for longer. */
  has(key: HeldKey): boolean {
    const isRest = goesOn(this.word, key)
    if (isRest) this.#goOn(key.time)
    return isRest
  }

  #goOn(time: number): void {
    if (time > this.word.until) this.#cutAt = time
    const last = this.#deaf.since <= time + PAUSE_MS ? Math.max(time, this.#deaf.until) : time
    const until = Math.max(this.word.until, last + PAUSE_MS)
    this.word = { ...this.word, until: Math.min(until, this.#cutAt + NOTICES_WITHIN_MS) }
  }
}
