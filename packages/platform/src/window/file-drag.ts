/*
 * Puts a file into a carrier made in a document, so that a drag starting there can take it along.
 * A script in the document makes the carrier, and DevTools then sets the file on it by path. For
 * interface documents the path is also remembered by session, which `fileOfferedIn` looks up.
 */
import type { Protocol } from "devtools-protocol"
import type { DevToolsSession } from "../devtools.ts"
import type { HostDocument } from "../host/host-document.ts"
import type { PageFrame } from "../page/frames/frame-tree.ts"
import { driverWorld, runOn } from "../page/frames/frame-worlds.ts"
import { callOf } from "../script-call.ts"
import { CARRIER_SCRIPT } from "./document-scripts.ts"
import type { InterfaceDocument } from "./interface-frames.ts"

const fillCarrier = async (
  session: DevToolsSession,
  { objectId }: Protocol.Runtime.RemoteObject,
  path: string,
): Promise<void> => {
  // Only an object has a handle. Where the script gave none, there is nothing to fill.
  if (objectId === undefined) return
  await session.send("DOM.setFileInputFiles", { objectId, files: [path] })
  // Until its handle is released, the document can't free the carrier.
  await session.send("Runtime.releaseObject", { objectId })
}

/** By the session of their window. */
const offered = new WeakMap<DevToolsSession, string>()

export const fileOfferedIn = ({ session }: HostDocument): string | undefined => offered.get(session)

/** Only the pointer starts a drag: the one that the present press may become carries the file. */
export const offerFileToDrag = async (
  { session, contextId }: InterfaceDocument,
  path: string,
  picture: string,
): Promise<void> => {
  // Noted before the first await, so the path is known while the carrier is still being made. A
  // later offer in the same window replaces it.
  offered.set(session, path)
  const { result } = await session.send("Runtime.evaluate", {
    expression: callOf(CARRIER_SCRIPT, "makeCarrier", picture),
    contextId,
  })
  await fillCarrier(session, result, path)
}

/** The same in a web page's frame. */
export const offerFileInFrame = async (frame: PageFrame, path: string): Promise<void> => {
  const world = await driverWorld(frame)
  const { result } = await runOn(world, 'return ferrune.receive("carrier")')
  await fillCarrier(world.session, result, path)
}
