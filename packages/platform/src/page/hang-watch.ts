import { unlessGone } from "./answers.ts"
import type { NativePage } from "./page.ts"

const EVERY_MS = 4_000
/** How long a page on screen may stay silent before its user hears of it. */
const PATIENCE_MS = 8_000

interface Asked {
  readonly timer: NodeJS.Timeout
  isHanging: boolean
}

/** Notices pages on screen that stopped answering. */
export class HangWatch {
  readonly #asked = new Map<NativePage, Asked>()
  readonly #isExcused: (page: NativePage) => boolean

  /** Excused is a page that someone stopped on purpose. */
  constructor(pages: () => ReadonlyArray<NativePage>, isExcused: (page: NativePage) => boolean) {
    this.#isExcused = isExcused
    setInterval(() => {
      for (const page of pages()) if (page.isShown && !this.#asked.has(page)) void this.#ask(page)
    }, EVERY_MS).unref()
  }

  /** The page's renderer is gone, and no answer will come. */
  forget(page: NativePage): void {
    clearTimeout(this.#asked.get(page)?.timer)
    this.#asked.delete(page)
  }

  async #ask(page: NativePage): Promise<void> {
    const { frame } = page
    // Chromium holds back every command to a page that is about to leave its document.
    if (frame === undefined || page.url === "" || page.navigation.isLeaving || this.#isExcused(page)) return
    const asked: Asked = { timer: setTimeout(() => this.#report(page, asked), PATIENCE_MS), isHanging: false }
    asked.timer.unref()
    this.#asked.set(page, asked)
    await unlessGone(frame.session.send("Runtime.evaluate", { expression: "0" }, { timeout: 0 }))
    if (this.#asked.get(page) !== asked) return
    this.forget(page)
    if (asked.isHanging) page.tell({ _tag: "Responsive" })
  }

  #report(page: NativePage, asked: Asked): void {
    if (page.dialogs.isOpen || page.navigation.isLeaving || this.#isExcused(page)) return
    asked.isHanging = true
    page.tell({ _tag: "Unresponsive" })
  }
}
