import { isolatedWorld, type PageFrame } from "../page/frame-tree.ts"
import { DRIVER_WORLD } from "../page/page-scripts.ts"
import type { InterfaceDocument } from "./interface-frames.ts"

/** Runs in the document. The offer holds until the pointer is next pressed. */
const makeCarrier = (): HTMLInputElement => {
  const carrier = Object.assign(document.createElement("input"), { type: "file" })
  const ended = new AbortController()
  const options = { capture: true, signal: ended.signal }
  addEventListener("pointerdown", () => ended.abort(), options)
  addEventListener(
    "dragstart",
    ({ dataTransfer }) => {
      for (const file of carrier.files ?? []) dataTransfer?.items.add(file)
    },
    options,
  )
  return carrier
}

type World = Pick<InterfaceDocument, "session" | "contextId">

const fillCarrier = async ({ session, contextId }: World, expression: string, path: string): Promise<void> => {
  const { result } = await session.send("Runtime.evaluate", { expression, contextId })
  const { objectId } = result
  if (objectId === undefined) return
  await session.send("DOM.setFileInputFiles", { objectId, files: [path] })
  await session.send("Runtime.releaseObject", { objectId })
}

/** Only the pointer starts a drag: the one that the present press may become carries the file. */
export const offerFileToDrag = (document: InterfaceDocument, path: string): Promise<void> =>
  fillCarrier(document, `(${makeCarrier})()`, path)

/** The same in a web page's frame. */
export const offerFileInFrame = async (frame: PageFrame, path: string): Promise<void> => {
  const world = { session: frame.session, contextId: await isolatedWorld(frame, DRIVER_WORLD) }
  await fillCarrier(world, 'ferrune.receive("carrier")', path)
}
