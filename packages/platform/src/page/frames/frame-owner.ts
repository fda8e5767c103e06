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

/** Leaves the frame no room within its element, which keeps its size. */
const VEIL = `
  this.unveiled ??= this.style.cssText
  const [width, height] = [this.offsetWidth + "px", this.offsetHeight + "px"]
  const veil = { width, height, "box-sizing": "border-box", border: "0", padding: height + " 0 0 " + width, transition: "none" }
  for (const [name, value] of Object.entries(veil)) this.style.setProperty(name, value, "important")`
/** At once, also where the page has its frames change slowly. */
const UNVEIL = `
  this.style.cssText = this.unveiled + "; transition: none !important"
  this.offsetWidth
  this.style.cssText = this.unveiled
  delete this.unveiled`

export const veilFrame = (tree: FrameTree, frame: PageFrame, isVeiled: boolean): Promise<void> =>
  runOnOwner(tree, frame, isVeiled ? VEIL : UNVEIL)

/** Takes the frame out of its page. Its document is not asked, and may hang. */
export const removeFrame = async (tree: FrameTree, frame: PageFrame): Promise<void> =>
  unlessGone(runOnOwner(tree, frame, "this.remove()"))
