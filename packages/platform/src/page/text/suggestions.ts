/*
 * Passes the suggestions of a field in the page to the window that draws them, and the user's pick
 * back. A frame that sends "listed" gets the script run in it; a "suggested" message with a
 * payload shows its rows, one without hides them. The box is first converted from the frame's
 * coordinates to the view's, and a pick runs in the frame shown last.
 */
import type { Suggested } from "../../shared/page-channels.ts"
import { unlessGone } from "../../unless-gone.ts"
import { toMainFrame } from "../frames/frame-offset.ts"
import type { FrameTree, PageFrame } from "../frames/frame-tree.ts"
import type { NativePage } from "../page.ts"
import { SUGGESTIONS_SCRIPT } from "../scripts/document-scripts.ts"
import { runIsolated } from "../scripts/frame-scripts.ts"
import { DRIVER_WORLD } from "../scripts/page-scripts.ts"

/** Chromium shows no `<datalist>` of a controlled frame. The window draws it, and the page keeps the keyboard. */
export class Suggestions {
  readonly #page: NativePage
  #shownFor: PageFrame | undefined
  /**
   * Raised by each show and hide, so that a show still awaiting its coordinates notices that it
   * was overtaken and tells the window nothing.
   */
  #turn = 0

  constructor(page: NativePage) {
    this.#page = page
  }

  watch(tree: FrameTree): void {
    tree.on("navigated", ({ frame }) => (frame === this.#shownFor || frame === tree.main) && this.#hide())
    tree.on("removed", (frame) => frame === this.#shownFor && this.#hide())
    tree.on("message", ({ frame, channel, payload }) => {
      if (channel === "listed") this.#run(frame, SUGGESTIONS_SCRIPT)
      if (channel !== "suggested") return
      if (payload) void unlessGone(this.#show(tree, frame, payload))
      else if (frame === this.#shownFor) this.#hide()
    })
  }

  #hide(): void {
    this.#turn++
    if (this.#shownFor) this.#page.frame?.tell("hideSuggestions")
  }

  pick(row: number): void {
    if (this.#shownFor) this.#run(this.#shownFor, `ferrune.suggestions?.pick(${row})`)
  }

  #run(frame: PageFrame, code: string): void {
    void unlessGone(runIsolated(frame, DRIVER_WORLD, code))
  }

  async #show(tree: FrameTree, frame: PageFrame, { rows, chosen, box }: Suggested): Promise<void> {
    const turn = ++this.#turn
    const { magnifier } = this.#page
    this.#shownFor = frame
    const { x, y } = await toMainFrame(tree, frame, { x: box.left, y: box.top })
    // Only the corner is moved, the size stays: left 10, right 110 and an x of 60 give 160.
    const far = { x: x + box.right - box.left, y: y + box.bottom - box.top }
    const [from, to] = await Promise.all([magnifier.toView({ x, y }), magnifier.toView(far)])
    if (turn === this.#turn && this.#page.isShown) this.#page.frame?.tell("showSuggestions", { rows, chosen, from, to })
  }
}
