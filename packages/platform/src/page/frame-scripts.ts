import type { Protocol } from "devtools-protocol"
import type { DevToolsSession } from "../devtools.ts"
import { isolatedWorld, type PageFrame } from "./frame-tree.ts"
import { DRIVER_WORLD } from "./page-scripts.ts"

const SCRIPT_TIMEOUT_MS = 120_000

/** By the promise that is fresh in each document of a frame. */
const mainWorlds = new WeakMap<PromiseWithResolvers<void>, Promise<number>>()

/** Numbers that JSON doesn't know come as texts, and a function as an empty object. */
const valueIn = ({ type, value, unserializableValue: text }: Protocol.Runtime.RemoteObject): unknown => {
  if (type === "function") return undefined
  if (text === undefined) return value
  return type === "bigint" ? BigInt(text.slice(0, -1)) : Number(text)
}

/** Runs a script and gives its value; a promise is awaited. Fails when the script throws or its document goes away. */
const evaluate = async (
  session: DevToolsSession,
  params: Protocol.Runtime.EvaluateRequest,
  timeout = SCRIPT_TIMEOUT_MS,
): Promise<unknown> => {
  const { result, exceptionDetails } = await session.send(
    "Runtime.evaluate",
    { awaitPromise: true, returnByValue: true, ...params },
    { timeout },
  )
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return valueIn(result)
}

/**
 * Chromium tells the worlds of inner frames only to those who hear everything from the page's console too, which a page can
 * notice. But it hands out a node in its page's own world, and names that world in the middle of the handle.
 */
const findMainWorld = async (frame: PageFrame): Promise<number> => {
  const { session } = frame
  const contextId = frame.world ?? (await isolatedWorld(frame, DRIVER_WORLD))
  const objectGroup = `main-world-${frame.id}`
  const { result } = await session.send("Runtime.evaluate", { expression: "document", contextId, objectGroup })
  const { node } = await session.send("DOM.describeNode", { objectId: result.objectId ?? "", depth: 0 })
  const { object } = await session.send("DOM.resolveNode", { backendNodeId: node.backendNodeId, objectGroup })
  await session.send("Runtime.releaseObjectGroup", { objectGroup })
  return Number(object.objectId?.split(".")[1])
}

/** The world of the page's own scripts. */
export const mainWorld = (frame: PageFrame): Promise<number> => {
  const { ready } = frame
  const world = mainWorlds.get(ready) ?? findMainWorld(frame)
  mainWorlds.set(ready, world)
  world.catch(() => mainWorlds.delete(ready))
  return world
}

/** Runs code in the frame as if it stood in the document. */
export const runInFrame = async (frame: PageFrame, expression: string, userGesture = false): Promise<unknown> => {
  if (frame.isRemoved) throw new Error("The frame is gone")
  const contextId = frame.isRoot ? undefined : await mainWorld(frame)
  return evaluate(frame.session, { expression, userGesture, ...(contextId === undefined ? {} : { contextId }) })
}

/** Runs code in a world that shares the frame's document but none of its scripts. A timeout of 0 waits as long as that lives. */
export const runIsolated = async (
  frame: PageFrame,
  worldName: string,
  expression: string,
  timeout?: number,
): Promise<unknown> => {
  if (frame.isRemoved) throw new Error("The frame is gone")
  return evaluate(frame.session, { expression, contextId: await isolatedWorld(frame, worldName) }, timeout)
}
