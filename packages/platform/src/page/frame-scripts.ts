import type { Protocol } from "devtools-protocol"
import type { DevToolsSession } from "../devtools.ts"
import { isolatedWorld, type PageFrame } from "./frame-tree.ts"

const SCRIPT_TIMEOUT_MS = 120_000

/** By the promise that is fresh in each document of a frame. */
const mainWorlds = new WeakMap<PromiseWithResolvers<void>, Promise<number>>()

/** Runs a script and gives its value; a promise is awaited. Fails when the script throws or its document goes away. */
const evaluate = async (session: DevToolsSession, params: Protocol.Runtime.EvaluateRequest): Promise<unknown> => {
  const { result, exceptionDetails } = await session.send(
    "Runtime.evaluate",
    { awaitPromise: true, returnByValue: true, ...params },
    { timeout: SCRIPT_TIMEOUT_MS },
  )
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return result.value
}

/**
 * Chromium tells the worlds of inner frames only to those who hear everything from the page's console too, with which a
 * page could flood us: so we listen for a moment.
 */
const findMainWorld = async (frame: PageFrame): Promise<number> => {
  const worlds = new Map<string, number>()
  const stop = frame.session.on("Runtime.executionContextCreated", ({ context }) => {
    const { frameId, isDefault } = context.auxData as { frameId: string; isDefault: boolean }
    if (isDefault) worlds.set(frameId, context.id)
  })
  try {
    await frame.session.send("Runtime.enable")
  } finally {
    stop()
    await frame.session.send("Runtime.disable")
  }
  const world = worlds.get(frame.id)
  if (world === undefined) throw new Error("The frame is gone")
  return world
}

const mainWorld = (frame: PageFrame): Promise<number> => {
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

/** Runs code in a world that shares the frame's document but none of its scripts. */
export const runIsolated = async (frame: PageFrame, worldName: string, expression: string): Promise<unknown> => {
  if (frame.isRemoved) throw new Error("The frame is gone")
  return evaluate(frame.session, { expression, contextId: await isolatedWorld(frame, worldName) })
}
