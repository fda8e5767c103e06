import { keyboardOf } from "../keyboard/keyboard.ts"
import type { PageFrame } from "../page/frames/frame-tree.ts"
import type { NativePage } from "../page/page.ts"
import type { Pages } from "../page/pages.ts"
import { isBlank, originOf } from "./askers.ts"

/** "Download all" is many files, one after the other. */
const MAX_IN_A_ROW = 50

/** What the user did something in. Another site's document in the same frame isn't that any more. */
interface Touched {
  readonly site: string
  files: number
}

/** Since the user last did something in the page, or led it somewhere. */
interface Since {
  asked: number
  hasFree: boolean
}

/**
 * Keeps pages from downloading without end. What the user did something in may save a row of files. All else in a page has one
 * file together, as where a click leads to a page that begins a download by itself: the user's next action brings another.
 */
export class DownloadAllowance {
  readonly #touched = new WeakMap<PageFrame, Touched>()
  readonly #pages = new WeakMap<NativePage, Since>()
  readonly #above = new WeakMap<NativePage, { readonly pressedAt: number; readonly files: number }>()

  constructor(pages: Pick<Pages, "on">) {
    pages.on("framed", ({ page }) => {
      if (this.#pages.has(page)) return
      this.#renew(page)
      page.on("message", ({ frame, channel }) => {
        if (channel !== "acted" && channel !== "key") return
        this.#renew(page)
        const speaker = speakerOf(page, frame)
        this.#touched.set(speaker, { site: originOf(speaker.url), files: 0 })
      })
      page.on("event", (event) => {
        if (event._tag !== "StartedNavigation" || !event.mainFrame || !page.navigation.isTaken) return
        this.#renew(page)
        if (page.frame) this.#touched.delete(page.frame.tree.main)
      })
    })
  }

  /** Chromium asks for a page before it tells which frame the file is for. */
  mayBegin(page: NativePage): boolean {
    const since = this.#pages.get(page)
    return since !== undefined && since.asked++ < MAX_IN_A_ROW
  }

  take(page: NativePage, frame: PageFrame): boolean {
    const speaker = speakerOf(page, frame)
    const touched = this.#touched.get(speaker)
    if (touched?.site === originOf(speaker.url)) return touched.files++ < MAX_IN_A_ROW
    const since = this.#pages.get(page)
    const isFree = since?.hasFree === true
    if (since) since.hasFree = false
    return isFree
  }

  /** For an extension's document, which the user presses in without the page below hearing of it. */
  takeAbove(page: NativePage): boolean {
    const { host } = page.view
    if (host === undefined) return false
    const { pressedGuestAt } = keyboardOf(host)
    const row = this.#above.get(page)
    const files = row?.pressedAt === pressedGuestAt ? row.files : 0
    this.#above.set(page, { pressedAt: pressedGuestAt, files: files + 1 })
    return files < MAX_IN_A_ROW
  }

  #renew(page: NativePage): void {
    this.#pages.set(page, { asked: 0, hasFree: true })
  }
}

/** A frame that holds nothing of its own, or something of its parent's site, does what its parent wants. */
const speakerOf = (page: NativePage, frame: PageFrame): PageFrame => {
  const parent = frame.parentId === undefined ? undefined : page.frame?.tree.get(frame.parentId)
  if (parent === undefined) return frame
  return isBlank(frame) || originOf(frame.url) === originOf(parent.url) ? speakerOf(page, parent) : frame
}
