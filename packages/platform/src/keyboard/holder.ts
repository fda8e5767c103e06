import type { HostDocument } from "../host/host-document.ts"
import type { NativePage } from "../page/page.ts"
import type { KeyboardOwner } from "../shared/host-events.ts"
import type { WaitingKey } from "./waiting-keys.ts"

const LATE_MS = 2_000

/** Who has the keyboard of a window. Chromium moves it late, and sends the page before what is typed meanwhile. */
export class Holder {
  /** The page that had it last. */
  page: NativePage | undefined
  readonly #cameAt = new WeakMap<NativePage, number>()
  /** Whom the application last gave it, and when. */
  #given: KeyboardOwner | undefined
  #givenAt = 0
  /** When a shortcut ran that may have brought another page. */
  ranAt = 0

  constructor(host: HostDocument) {
    host.on("keyboard.given", (owner) => {
      this.#given = owner
      this.#givenAt = Date.now()
    })
  }

  cameTo(page: NativePage): void {
    this.page = page
    this.#cameAt.set(page, Date.now())
  }

  /** The page that had it last, and since when. */
  get lastPage(): { readonly frame: string | undefined; readonly at: number } {
    return { frame: this.page?.frame?.name, at: (this.page && this.#cameAt.get(this.page)) ?? 0 }
  }

  /** The application has just given it to another document, and Chromium would send it what was typed in this page. */
  hasLeft(page: NativePage): boolean {
    const isGiven = this.#given && "frame" in this.#given && this.#given.frame === page.frame?.name
    // The clock may have been set back since.
    const isLate = this.#givenAt > (this.#cameAt.get(page) ?? 0) && Math.abs(Date.now() - this.#givenAt) < LATE_MS
    return isLate && !isGiven
  }

  /** Whether the user meant this page, wherever the key arrived. */
  isFor(page: NativePage, { page: typedIn = page, time }: WaitingKey): boolean {
    return typedIn === page || time >= this.#givenAt || this.ranAt > (this.#cameAt.get(typedIn) ?? 0)
  }
}
