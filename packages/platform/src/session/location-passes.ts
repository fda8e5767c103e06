import type { NativePage } from "../page/page.ts"

const GOOD_FOR_MS = 5_000

/** The user agreed to tell one of the page's frames where they are; Chromium then asks in the name of the page. */
export class LocationPasses {
  readonly #given = new WeakMap<NativePage, ReadonlyArray<number>>()

  give(page: NativePage): void {
    this.#given.set(page, [...this.#valid(page), performance.now()])
  }

  /** Each is good for one question. */
  take(page: NativePage): boolean {
    const [first, ...others] = this.#valid(page)
    this.#given.set(page, others)
    return first !== undefined
  }

  #valid(page: NativePage): ReadonlyArray<number> {
    return (this.#given.get(page) ?? []).filter((at) => performance.now() - at < GOOD_FOR_MS)
  }
}
