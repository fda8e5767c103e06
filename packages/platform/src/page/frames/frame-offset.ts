import type { Point } from "@ferrune/engine"
import type { FrameTree, PageFrame } from "./frame-tree.ts"

/** Where the frame's own corner lies in its parent. */
const cornerOf = async ({ id }: PageFrame, { session }: PageFrame): Promise<Point> => {
  await session.send("DOM.getDocument", { depth: 0 })
  const { backendNodeId } = await session.send("DOM.getFrameOwner", { frameId: id })
  const { model } = await session.send("DOM.getBoxModel", { backendNodeId })
  const [x = 0, y = 0] = model.content
  return { x, y }
}

/** The same point as the page's main frame counts it. */
export const toMainFrame = async (tree: FrameTree, frame: PageFrame, point: Point): Promise<Point> => {
  const parent = frame.parentId === undefined ? undefined : tree.get(frame.parentId)
  if (parent === undefined) return point
  const corner = await cornerOf(frame, parent)
  return toMainFrame(tree, parent, { x: point.x + corner.x, y: point.y + corner.y })
}

export interface FramePlace {
  readonly frame: PageFrame
  /** As the frame counts it. */
  readonly point: Point
}

/** What lies under a point of the page: the main frame, or one from another site, which gets no pointer through its parent. */
export const frameAt = async (tree: FrameTree, point: Point, frame = tree.main): Promise<FramePlace> => {
  const { session } = frame
  await session.send("DOM.getDocument", { depth: 0 })
  const [x, y] = [Math.round(point.x), Math.round(point.y)]
  const { backendNodeId } = await session.send("DOM.getNodeForLocation", { x, y })
  const { node } = await session.send("DOM.describeNode", { backendNodeId })
  const inner = tree.get(node.frameId ?? "")
  if (inner === undefined || inner.session === session) return { frame, point }
  const corner = await cornerOf(inner, frame)
  return frameAt(tree, { x: point.x - corner.x, y: point.y - corner.y }, inner)
}
