/** A scanner types faster than anybody; a longer pause begins a new code. */
const PAUSE_MS = 120

/** What was typed outside fields since the last pause. */
export class ScanBuffer {
  #text = ""
  #at = 0

  type(character: string, now: number): void {
    this.#text = now - this.#at > PAUSE_MS ? character : this.#text + character
    this.#at = now
  }

  take(): string {
    const text = this.#text
    this.#text = ""
    return text
  }
}
