import type { AbortedLoad } from "../../shared/host-events.ts"
import { unlessGone } from "../../unless-gone.ts"
import type { FrameTree, PageFrame } from "./frame-tree.ts"
import { driverWorld } from "./frame-worlds.ts"

const BLOCKED_BY_CLIENT = -20

const setCollapsed = async (tree: FrameTree, { id: frameId, parentId }: PageFrame, isCollapsed: boolean) => {
  const parent = tree.get(parentId ?? "")
  if (parent === undefined) return
  const { session, contextId: executionContextId } = await driverWorld(parent)
  await session.send("DOM.getDocument", { depth: 0 })
  const { backendNodeId } = await session.send("DOM.getFrameOwner", { frameId })
  const { object } = await session.send("DOM.resolveNode", { backendNodeId, executionContextId })
  const objectId = object.objectId ?? ""
  const change = isCollapsed ? `setProperty("display", "none", "important")` : `removeProperty("display")`
  const functionDeclaration = `function () { this.style.${change} }`
  await session.send("Runtime.callFunctionOn", { objectId, functionDeclaration })
  await session.send("Runtime.releaseObject", { objectId })
}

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
      if (this.#collapsed.delete(frame)) void unlessGone(setCollapsed(tree, frame, false))
    })
  }

  aborted({ url, code }: AbortedLoad): void {
    if (code !== BLOCKED_BY_CLIENT) return
    for (const [frame, goal] of this.#going) {
      if (goal !== url || frame === this.#tree.main || this.#collapsed.has(frame)) continue
      this.#collapsed.add(frame)
      void unlessGone(setCollapsed(this.#tree, frame, true))
    }
  }
}
