import type { DevToolsSession } from "../../devtools.ts"
import type { PageFrame } from "./frame-tree.ts"

const turns = new WeakMap<DevToolsSession, Promise<unknown>>()

const putStyle = async ({ id: frameId, session }: PageFrame, text: string): Promise<void> => {
  await Promise.all([session.send("DOM.enable"), session.send("CSS.enable")])
  try {
    const { styleSheetId } = await session.send("CSS.createStyleSheet", { frameId })
    await session.send("CSS.setStyleSheetText", { styleSheetId, text })
  } finally {
    await session.send("CSS.disable")
    await session.send("DOM.disable")
  }
}

/**
 * Gives the frame's present document a style sheet of ours, or another text for the one that it has. It stands behind the
 * document's own sheets, in no list of them, and no content policy holds it up. It outlives the domain that made it.
 */
export const styleFrame = (frame: PageFrame, css: string): Promise<void> => {
  const { session } = frame
  if (frame.isRemoved) return Promise.reject(new Error("The frame is gone"))
  // Two at a time would switch the same domain off under each other.
  const turn = (turns.get(session) ?? Promise.resolve()).then(() => putStyle(frame, css))
  turns.set(
    session,
    turn.catch(() => {}),
  )
  return turn
}
