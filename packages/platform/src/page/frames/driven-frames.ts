import { setTimeout } from "node:timers/promises"
import { DevToolsError, type DevToolsSession } from "../../devtools.ts"
import { unlessGone } from "../../unless-gone.ts"
import type { FrameDocument } from "./frame-document.ts"
import type { FrameTree, PageFrame } from "./frame-tree.ts"
import { AS_VALUE, enterWorld, type FrameWorld, resultOf, runOn } from "./frame-worlds.ts"

/** The world of programs that drive the page. */
const PROGRAMS_WORLD = "vesk"

/** What went with its document, or with its frame's last process. */
const IS_LOST = /Cannot find context|Could not find object|No frame for given id|The document is gone/
const TRIES = 5
const RETRY_MS = 40

const worlds = new WeakMap<FrameDocument, FrameWorld>()

const worldOf = async (frame: PageFrame): Promise<FrameWorld> => {
  const { document } = frame
  const world = worlds.get(document) ?? (await enterWorld(frame, PROGRAMS_WORLD, 0))
  worlds.set(document, world)
  return world
}

/** Acts in whichever document the frame has come to by then: a program asks the page, not one of its documents. */
const inWorld = async <Result>(frame: PageFrame, act: (world: FrameWorld) => Promise<Result>): Promise<Result> => {
  for (let tries = 1; ; tries++) {
    const { document } = frame
    try {
      return await act(await worldOf(frame))
    } catch (cause) {
      worlds.delete(document)
      const isLost = cause instanceof DevToolsError && IS_LOST.test(cause.message)
      if (!isLost || frame.isRemoved || tries === TRIES) throw cause
      await setTimeout(RETRY_MS)
    }
  }
}

/** Hands on what the expression gives, if that is an object. */
const withObject = <Result>(
  frame: PageFrame,
  expression: string,
  use: (session: DevToolsSession, objectId: string) => Promise<Result>,
): Promise<Result | undefined> =>
  inWorld(frame, async (world) => {
    const { objectId } = resultOf(await runOn(world, `return (${expression})`, {}, 0))
    if (objectId === undefined) return undefined
    const { session } = world
    return use(session, objectId).finally(() => void unlessGone(session.send("Runtime.releaseObject", { objectId })))
  })

/** Gives an expression's value. `node` in it is the one that Chromium told of by this number. */
export const runForProgram = (frame: PageFrame, expression: string, backendNodeId?: number): Promise<unknown> =>
  inWorld(frame, async (world) => {
    const { session, contextId: executionContextId } = world
    const given = backendNodeId && (await session.send("DOM.resolveNode", { backendNodeId, executionContextId }))
    const node = given ? { objectId: given.object.objectId } : {}
    const call = { functionDeclaration: `(node) => (${expression})`, arguments: [node] }
    return resultOf(await runOn(world, "", { ...AS_VALUE, ...call }, 0)).value as unknown
  })

/** The frame that an element shows. */
export const frameOfElement = (tree: FrameTree, frame: PageFrame, element: string): Promise<PageFrame | undefined> =>
  withObject(frame, element, async (session, objectId) => {
    const { node } = await session.send("DOM.describeNode", { objectId })
    return node.frameId === undefined ? undefined : tree.get(node.frameId)
  })

/** Chromium reads the files itself. False when there is no such field. */
export const giveFiles = async (frame: PageFrame, field: string, files: ReadonlyArray<string>): Promise<boolean> =>
  (await withObject(frame, field, async (session, objectId) => {
    await session.send("DOM.setFileInputFiles", { files: [...files], objectId })
    return true
  })) ?? false
