import type { NativePage } from "../page/page.ts"

/** "Download all" is many files, one after the other. */
const MAX_IN_A_ROW = 50
const ROW_ENDS_AFTER_MS = 5_000

/** Keeps a page from downloading without end. A row of files ends when the page rests, or the user clicks in it. */
export class DownloadAllowance {
  readonly #rows = new WeakMap<NativePage, { readonly count: number; readonly lastAt: number }>()

  take(page: NativePage): boolean {
    const now = performance.now()
    const row = this.#rows.get(page)
    const count = row && now - row.lastAt < ROW_ENDS_AFTER_MS ? row.count + 1 : 1
    this.#rows.set(page, { count, lastAt: now })
    return count <= MAX_IN_A_ROW
  }

  renew(page: NativePage): void {
    this.#rows.delete(page)
  }
}
