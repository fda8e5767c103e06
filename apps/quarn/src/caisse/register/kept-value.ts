import type { TillStorage } from "../environment.ts"

/** A value in the browser's storage, read anew each time: other tabs of the till write the same. */
export class KeptValue<Value> {
  readonly #storage: TillStorage
  readonly #key: string
  readonly #parse: (text: string | null) => Value
  #value: Value
  /** What `#value` was read from, or would be written as. */
  #text: string | null = null
  #isStored = true

  constructor(storage: TillStorage, key: string, parse: (text: string | null) => Value) {
    this.#storage = storage
    this.#key = key
    this.#parse = parse
    this.#value = parse(null)
  }

  get value(): Value {
    const text = this.#isStored ? this.#read() : this.#text
    if (text !== this.#text) {
      this.#text = text
      this.#value = this.#parse(text)
    }
    return this.#value
  }

  set value(value: Value) {
    this.#value = value
    this.#text = JSON.stringify(value)
    try {
      this.#storage.setItem(this.#key, this.#text)
      this.#isStored = true
    } catch {
      // A full or forbidden storage: the value lives as long as the page.
      this.#isStored = false
    }
  }

  #read(): string | null {
    try {
      return this.#storage.getItem(this.#key)
    } catch {
      return this.#text
    }
  }
}
