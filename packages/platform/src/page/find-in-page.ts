import { unlessGone } from "./answers.ts"
import { runIsolated } from "./frame-scripts.ts"
import type { PageFrame } from "./frame-tree.ts"
import type { NativePage } from "./page.ts"
import { DRIVER_WORLD } from "./page-scripts.ts"
import { countMatches } from "./scripts/count-matches.ts"

interface Search {
  readonly text: string
  readonly inMainFrame: number
  readonly inOthers: number
  readonly active: number
}

const countIn = (frame: PageFrame, text: string): Promise<number> =>
  runIsolated(frame, DRIVER_WORLD, `(${countMatches})(${JSON.stringify(text)})`).then(Number, () => 0)

/** Chromium leaves nothing selected: this selects the match that was the active one. */
const select = ({ text, active }: Search): string =>
  `getSelection()?.empty(); for (let at = 0; at < ${active}; at++) window.find(${JSON.stringify(text)})`

/**
 * Chromium marks the matches and steps through them, invisibly for the page, but never says how many there are nor where it
 * stands: that is kept here. It visits the main frame's matches first, then those of other frames.
 */
export class FindInPage {
  readonly #page: NativePage
  #search: Search | undefined
  #lastRequest = 0

  constructor(page: NativePage) {
    this.#page = page
  }

  /** The number that the result will carry. */
  find(text: string, forward: boolean, findNext: boolean): number {
    const request = ++this.#lastRequest
    const isStep = findNext && this.#search?.text === text
    void (isStep ? this.#step(request, forward) : this.#start(request, text))
    return request
  }

  stop(selection: "Keep" | "Clear"): void {
    const search = this.#search
    this.#search = undefined
    const frame = this.#page.frame
    if (frame === undefined) return
    void unlessGone(frame.session.send("FindInPage.stop"))
    if (selection === "Keep" && search && search.active <= search.inMainFrame)
      runIsolated(frame.tree.main, DRIVER_WORLD, select(search)).catch(() => {})
  }

  async #start(request: number, text: string): Promise<void> {
    const tree = this.#page.frame?.tree
    if (tree === undefined) return
    if (text === "") {
      this.stop("Clear")
      this.#tell(request, { text, inMainFrame: 0, inOthers: 0, active: 0 })
      return
    }
    const found = unlessGone(tree.main.session.send("FindInPage.findFirst", { query: text }))
    const others = tree.all.filter((frame) => frame !== tree.main)
    const [inMainFrame = 0, ...counts] = await Promise.all([tree.main, ...others].map((frame) => countIn(frame, text)))
    await found
    if (request !== this.#lastRequest) return
    const inOthers = counts.reduce((sum, count) => sum + count, 0)
    this.#search = { text, inMainFrame, inOthers, active: Math.min(1, inMainFrame + inOthers) }
    this.#tell(request, this.#search)
  }

  async #step(request: number, forward: boolean): Promise<void> {
    const session = this.#page.frame?.session
    if (session === undefined || this.#search === undefined) return
    const { inMainFrame, inOthers, active } = this.#search
    // Unless the page has the keyboard, only one match outside the main frame is visited.
    const visited = this.#page.view.isFocused ? inMainFrame + inOthers : inMainFrame + Math.min(inOthers, 1)
    const next = visited === 0 ? 0 : ((active - 1 + (forward ? 1 : visited - 1)) % visited) + 1
    this.#search = { ...this.#search, active: next }
    const search = this.#search
    await unlessGone(session.send(forward ? "FindInPage.findNext" : "FindInPage.findPrev"))
    this.#tell(request, search)
  }

  #tell(requestId: number, { inMainFrame, inOthers, active }: Search): void {
    this.#page.tell({ _tag: "FoundInPage", requestId, matches: inMainFrame + inOthers, active })
  }
}
