import type { NativePage } from "../page/page.ts"

const GOOD_FOR_MS = 5_000

interface Answer {
  readonly at: number
  readonly isAllowed: boolean
}

/** What the user has just told the frames that want to know the location. Chromium then asks in the name of their page. */
export class LocationAnswers {
  readonly #given = new WeakMap<NativePage, ReadonlyArray<Answer>>()

  give(page: NativePage, isAllowed: boolean): void {
    this.#given.set(page, [...this.#fresh(page), { at: performance.now(), isAllowed }])
  }

  /** Each answers one question. */
  take(page: NativePage): boolean | undefined {
    const [first, ...others] = this.#fresh(page)
    this.#given.set(page, others)
    return first?.isAllowed
  }

  #fresh(page: NativePage): ReadonlyArray<Answer> {
    return (this.#given.get(page) ?? []).filter(({ at }) => performance.now() - at < GOOD_FOR_MS)
  }
}
