/*
 * Hides the element of an inner frame whose load was blocked, and shows it again once the frame
 * leaves for another address. The tree's events keep track of where each frame is heading, and an
 * aborted load is matched to frames by that address.
 */
import type { AbortedLoad } from "../../shared/host-events.ts"
import { unlessGone } from "../../unless-gone.ts"
import { runOnOwner } from "./frame-owner.ts"
import type { FrameTree, PageFrame } from "./frame-tree.ts"

const BLOCKED_BY_CLIENT = -20

const setCollapsed = (tree: FrameTree, frame: PageFrame, isCollapsed: boolean) =>
  runOnOwner(
    tree,
    frame,
    isCollapsed ? `this.style.setProperty("display", "none", "important")` : `this.style.removeProperty("display")`,
  )

/** A frame whose document was blocked takes no room in its page, until it goes on to something else. */
export class CollapsedFrames {
  readonly #tree: FrameTree
  /** Where frames are on their way to. */
  readonly #going = new Map<PageFrame, string>()
  readonly #collapsed = new WeakSet<PageFrame>()

  constructor(tree: FrameTree) {
    this.#tree = tree
    tree.on("removed", (frame) => this.#going.delete(frame))
    tree.on("navigated", ({ frame }) => this.#going.delete(frame))
    tree.on("leaving", ({ frame, url }) => {
      this.#going.set(frame, url)
      // `delete` is true only for a frame that was hidden here, so others keep their own inline
      // `display`.
      if (this.#collapsed.delete(frame)) void unlessGone(setCollapsed(tree, frame, false))
    })
  }

  aborted({ url, code }: AbortedLoad): void {
    if (code !== BLOCKED_BY_CLIENT) return
    // The load is matched by address alone, so two inner frames heading for the same one are both
    // hidden.
    for (const [frame, goal] of this.#going) {
      if (goal !== url || frame === this.#tree.main || this.#collapsed.has(frame)) continue
      this.#collapsed.add(frame)
      void unlessGone(setCollapsed(this.#tree, frame, true))
    }
  }
}
