import type { NativePage } from "../page/page.ts"

/** "Download all" is many files, one after the other. */
const MAX_IN_A_ROW = 50

/** Keeps a page from downloading without end: however long it rests, only the user's next action in it begins a new row. */
export class DownloadAllowance {
  readonly #taken = new WeakMap<NativePage, number>()

  take(page: NativePage): boolean {
    const taken = this.#taken.get(page) ?? 0
    this.#taken.set(page, taken + 1)
    return taken < MAX_IN_A_ROW
  }

  renew(page: NativePage): void {
    this.#taken.delete(page)
  }
}
