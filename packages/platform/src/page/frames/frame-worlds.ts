import type { Protocol } from "devtools-protocol"
import { DevToolsError, type DevToolsSession } from "../../devtools.ts"
import { DRIVER_WORLD } from "../scripts/page-scripts.ts"
import type { PageFrame } from "./frame-tree.ts"

/**
 * A world of scripts in one document. In the frame's next process its number may be that of the page's own scripts, while an
 * object is never mistaken for another: whatever the page must not get goes to the world's global object.
 */
export interface FrameWorld {
  readonly session: DevToolsSession
  readonly contextId: number
  readonly globalObject: string
}

type CallOptions = Partial<Protocol.Runtime.CallFunctionOnRequest>

/** The world of that name in the frame's present document, always the same one for the same name. Fails when that goes away. */
export const enterWorld = async (frame: PageFrame, worldName: string, timeout?: number): Promise<FrameWorld> => {
  const { session, document } = frame
  const checkDocument = () => {
    if (frame.document !== document) throw new DevToolsError("Page.createIsolatedWorld", "Gone", "The document is gone")
  }
  const { executionContextId: contextId } = await session.send(
    "Page.createIsolatedWorld",
    { frameId: frame.id, worldName },
    { timeout },
  )
  checkDocument()
  const { result } = await session.send("Runtime.evaluate", { expression: "globalThis", contextId }, { timeout })
  checkDocument()
  return { session, contextId, globalObject: result.objectId ?? "" }
}

/** The world of our own scripts. */
export const driverWorld = async (frame: PageFrame, timeout?: number): Promise<FrameWorld> =>
  frame.world ?? enterWorld(frame, DRIVER_WORLD, timeout)

/** For a value instead of a handle; a promise is awaited. */
export const AS_VALUE = { awaitPromise: true, returnByValue: true }

/** Fails when the script threw. */
export const resultOf = ({
  result,
  exceptionDetails,
}: Protocol.Runtime.EvaluateResponse): Protocol.Runtime.RemoteObject => {
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return result
}

/** Runs code as a function's body there. Gives a handle to what it returns unless the options say otherwise. */
export const runOn = (
  { session, globalObject }: Omit<FrameWorld, "contextId">,
  code: string,
  options: CallOptions = {},
  timeout?: number,
): Promise<Protocol.Runtime.CallFunctionOnResponse> =>
  session.send(
    "Runtime.callFunctionOn",
    { objectId: globalObject, functionDeclaration: `() => { ${code}\n}`, ...options },
    { timeout },
  )
