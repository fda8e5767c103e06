import { setTimeout as wait } from "node:timers/promises"
import { unlessGone } from "./answers.ts"
import type { FrameTree, PageFrame } from "./frame-tree.ts"

const ANSWERS_WITHIN_MS = 300
const TRIES = 20
const RETRY_MS = 10
const NOTE = 'ferrune.receive("noteFocus")'

/** Has a frame remember what is focused there, and gives the inner frame that this is. */
const focusedIn = async (tree: FrameTree, { session, world }: PageFrame): Promise<PageFrame | undefined> => {
  if (world === undefined) return undefined
  const limit = { timeout: ANSWERS_WITHIN_MS }
  const noted = session.send("Runtime.evaluate", { expression: NOTE, contextId: world }, limit)
  const objectId = (await unlessGone(noted))?.result.objectId
  if (objectId === undefined) return undefined
  const node = session.send("DOM.describeNode", { objectId }, limit)
  const described = await unlessGone(node)
  void unlessGone(session.send("Runtime.releaseObject", { objectId }))
  return tree.get(described?.node.frameId ?? "")
}

/**
 * Chromium gives the keyboard back to a page, but not to the frame in it that had it. This notes which one that is, and gives
 * what brings it there again; nothing when it is in none.
 */
export const noteFocus = async (tree: FrameTree): Promise<(() => Promise<void>) | undefined> => {
  const around: Array<PageFrame> = []
  for (let frame: PageFrame | undefined = tree.main; frame !== undefined; frame = await focusedIn(tree, frame))
    around.push(frame)
  if (around.length < 2) return undefined
  const hasReturned = (frame: PageFrame) => tree.ask(frame, "returnFocus", undefined, ANSWERS_WITHIN_MS)
  return async () => {
    for (const frame of around)
      for (let tries = 0; tries < TRIES && (await hasReturned(frame)) === false; tries++) await wait(RETRY_MS)
  }
}

/** From the main frame to this one. */
const wayTo = (tree: FrameTree, frame: PageFrame): ReadonlyArray<PageFrame> => {
  const around = frame.parentId === undefined ? undefined : tree.get(frame.parentId)
  return around ? [...wayTo(tree, around), frame] : [frame]
}

/** The keyboard left this frame. Should it have left the page, all documents on the way there note how it gets back. */
export const noteLeft = async (tree: FrameTree, frame: PageFrame): Promise<void> => {
  if (frame === tree.main) return
  for (const inner of wayTo(tree, frame))
    if (!(await tree.ask(inner, "keyboardLeft", undefined, ANSWERS_WITHIN_MS))) return
}

/** The same for a page that has the keyboard again, or is about to. */
export const returnLate = (tree: FrameTree, frame: PageFrame): void => {
  if (frame !== tree.main) for (const inner of wayTo(tree, frame)) tree.send(inner, "keyboardWasAway", undefined)
}
