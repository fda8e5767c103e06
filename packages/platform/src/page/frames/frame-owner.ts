import { unlessGone } from "../../unless-gone.ts"
import type { FrameTree, PageFrame } from "./frame-tree.ts"
import { driverWorld } from "./frame-worlds.ts"

/** Runs code where `this` is the element that holds the frame in its page. */
export const runOnOwner = async (tree: FrameTree, { id: frameId, parentId }: PageFrame, code: string) => {
  const parent = tree.get(parentId ?? "")
  if (parent === undefined) return
  const { session, contextId: executionContextId } = await driverWorld(parent)
  await session.send("DOM.getDocument", { depth: 0 })
  const { backendNodeId } = await session.send("DOM.getFrameOwner", { frameId })
  const { object } = await session.send("DOM.resolveNode", { backendNodeId, executionContextId })
  const objectId = object.objectId ?? ""
  await session.send("Runtime.callFunctionOn", { objectId, functionDeclaration: `function () { ${code} }` })
  await session.send("Runtime.releaseObject", { objectId })
}

/** Takes the frame out of its page. Its document is not asked, and may hang. */
export const removeFrame = async (tree: FrameTree, frame: PageFrame): Promise<void> =>
  unlessGone(runOnOwner(tree, frame, "this.remove()"))
