/** A scanner types faster than anybody; a longer pause begins a new code. */
const PAUSE_MS = 120

/** What was typed outside fields since the last pause. */
export class ScanBuffer {
  #text = ""
  #at = 0

  /** Answers whether a new code begins. */
  type(character: string, now: number): boolean {
    this.#text = now - this.#at > PAUSE_MS ? character : this.#text + character
    this.#at = now
    return this.#text === character
  }

  take(): string {
    const text = this.#text
    this.#text = ""
    return text
  }
}
