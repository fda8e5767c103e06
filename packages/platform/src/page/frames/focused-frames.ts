import type { FrameTree, PageFrame } from "./frame-tree.ts"

const ANSWERS_WITHIN_MS = 300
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
  if (frame !== tree.main) for (const inner of wayTo(tree, frame)) tree.send(inner, "keyboardWasAway")
}
