import { setTimeout as wait } from "node:timers/promises"
import type { Protocol } from "devtools-protocol"
import type { FrameDocument } from "../frames/frame-document.ts"
import type { PageFrame } from "../frames/frame-tree.ts"
import { AS_VALUE, driverWorld, enterWorld, type FrameWorld, resultOf, runOn } from "../frames/frame-worlds.ts"
import { DRIVER_WORLD } from "./page-scripts.ts"

const SCRIPT_TIMEOUT_MS = 120_000
const TWO_FRAMES = "new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done())))"

const mainWorlds = new WeakMap<FrameDocument, Promise<FrameWorld>>()

/** Numbers that JSON doesn't know come as texts, and a function as an empty object. */
const valueIn = ({ type, value, unserializableValue: text }: Protocol.Runtime.RemoteObject): unknown => {
  if (type === "function") return undefined
  if (text === undefined) return value
  return type === "bigint" ? BigInt(text.slice(0, -1)) : Number(text)
}

/**
 * Chromium tells the worlds of inner frames only to those who hear everything from the page's console too, which a page can
 * notice. But it hands out a node in its page's own world, and names that world in the middle of the handle.
 */
const findMainWorld = async (frame: PageFrame): Promise<FrameWorld> => {
  const world = await driverWorld(frame)
  const { session } = world
  const objectGroup = `main-world-${frame.id}`
  const { result } = await runOn(world, "return document", { objectGroup })
  const { node } = await session.send("DOM.describeNode", { objectId: result.objectId ?? "", depth: 0 })
  const { object } = await session.send("DOM.resolveNode", { backendNodeId: node.backendNodeId, objectGroup })
  const own = await runOn({ session, globalObject: object.objectId ?? "" }, "return globalThis", {
    objectGroup: "main-worlds",
  })
  await session.send("Runtime.releaseObjectGroup", { objectGroup })
  // A node's number may stand for another one in the frame's next process. There this fails.
  await runOn(world, "", AS_VALUE)
  return { session, contextId: Number(object.objectId?.split(".")[1]), globalObject: own.result.objectId ?? "" }
}

/** The world of the page's own scripts. */
export const mainWorld = (frame: PageFrame): Promise<FrameWorld> => {
  const { document } = frame
  const world = mainWorlds.get(document) ?? findMainWorld(frame)
  mainWorlds.set(document, world)
  world.catch(() => mainWorlds.delete(document))
  return world
}

/** Runs code in the frame as if it stood in the document. */
export const runInFrame = async (frame: PageFrame, expression: string, userGesture = false): Promise<unknown> => {
  if (frame.isRemoved) throw new Error("The frame is gone")
  const place = frame.isRoot ? {} : { contextId: (await mainWorld(frame)).contextId }
  const params = { expression, userGesture, ...AS_VALUE, ...place }
  return valueIn(resultOf(await frame.session.send("Runtime.evaluate", params, { timeout: SCRIPT_TIMEOUT_MS })))
}

/**
 * The value of an expression in a world that shares the frame's document but none of its scripts. A timeout of 0 waits as long
 * as that lives.
 */
export const runIsolated = async (
  frame: PageFrame,
  worldName: string,
  expression: string,
  timeout = SCRIPT_TIMEOUT_MS,
): Promise<unknown> => {
  if (frame.isRemoved) throw new Error("The frame is gone")
  const world = await (worldName === DRIVER_WORLD ? driverWorld(frame) : enterWorld(frame, worldName))
  return valueIn(resultOf(await runOn(world, `return (${expression})`, AS_VALUE, timeout)))
}

/** Ends after that time at the latest: what is out of sight isn't drawn. */
export const whenDrawn = (frame: PageFrame, within: number): Promise<unknown> =>
  Promise.race([runIsolated(frame, DRIVER_WORLD, TWO_FRAMES).catch(() => {}), wait(within)])
