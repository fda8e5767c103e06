import type { Point } from "@ferrune/engine"
import { unlessGone } from "../../unless-gone.ts"
import type { ControlledFrame } from "../frames/controlled-frame.ts"
import type { NativePage } from "../page.ts"
import { NARROWING_SCRIPT } from "../scripts/document-scripts.ts"
import { runIsolated } from "../scripts/frame-scripts.ts"
import { DRIVER_WORLD } from "../scripts/page-scripts.ts"

const MAX_SCALE = 3

/** Pinch zoom: a part of the page is shown larger, and its layout stays. Each new document begins without. */
export class Magnifier {
  readonly #page: NativePage
  /** What came while the last change was under way. */
  #factor = 1
  #isBusy = false
  #wasUsed = false

  constructor(page: NativePage) {
    this.#page = page
  }

  /** The point of the view stays in its place; without one, the middle does. */
  async change(factor: number, around?: Point): Promise<void> {
    this.#factor *= factor
    if (this.#isBusy) return
    this.#isBusy = true
    this.#wasUsed = true
    while (this.#factor !== 1 && this.#page.frame) {
      const taken = this.#factor
      this.#factor = 1
      await unlessGone(this.#apply(this.#page.frame, taken, around))
    }
    this.#isBusy = false
  }

  /** Where in the view a point of the main frame lies. */
  async toView({ x, y }: Point): Promise<Point> {
    const { frame, zoom } = this.#page
    const metrics = this.#wasUsed && frame ? await unlessGone(frame.session.send("Page.getLayoutMetrics")) : undefined
    const { offsetX = 0, offsetY = 0, scale = 1 } = metrics?.cssVisualViewport ?? {}
    return { x: Math.round((x - offsetX) * scale * zoom), y: Math.round((y - offsetY) * scale * zoom) }
  }

  async #apply({ session, tree }: ControlledFrame, factor: number, around: Point | undefined): Promise<void> {
    const { cssVisualViewport: seen, visualViewport } = await session.send("Page.getLayoutMetrics")
    const scale = Math.min(MAX_SCALE, Math.max(1, seen.scale * factor))
    if (scale === seen.scale) return
    const share = seen.scale / scale
    const pixels = seen.scale * (seen.zoom ?? 1)
    const [x, y] = around ? [around.x / pixels, around.y / pixels] : [seen.clientWidth / 2, seen.clientHeight / 2]
    // What is brought into view counts in the screen's own pixels.
    const density = visualViewport.clientWidth / seen.clientWidth
    const rect = {
      x: (seen.offsetX + x * (1 - share)) * density,
      y: (seen.offsetY + y * (1 - share)) * density,
      width: visualViewport.clientWidth * share,
      height: visualViewport.clientHeight * share,
    }
    const { root } = await session.send("DOM.getDocument", { depth: 0 })
    await Promise.all([
      session.send("Emulation.setPageScaleFactor", { pageScaleFactor: scale }),
      session.send("DOM.scrollIntoViewIfNeeded", { backendNodeId: root.backendNodeId, rect }),
    ])
    if (factor < 1) return
    for (const frame of tree.all) void unlessGone(runIsolated(frame, DRIVER_WORLD, NARROWING_SCRIPT))
  }
}
