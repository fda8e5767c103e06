import { unlessGone } from "../../unless-gone.ts"
import type { Dialogs } from "../windows/dialogs.ts"
import type { ControlledFrame } from "./controlled-frame.ts"
import { driverWorld, runOn } from "./frame-worlds.ts"

/** The page may be at work, and would show the dialog to its user if it came when nobody waits for it any more. */
const PATIENTLY = 0

/** Chromium waits for the answer to one dialog alone: another one takes the place of that which nobody can answer any more. */
const replaceDialog = async ({ tree, session }: ControlledFrame, dialogs: Dialogs): Promise<void> => {
  dialogs.drop()
  const stop = session.on("Page.javascriptDialogOpening", ({ frameId }) => {
    if (frameId === tree.main.id) dialogs.leaveBehind(session)
  })
  await unlessGone(driverWorld(tree.main, PATIENTLY).then((world) => runOn(world, "alert()", {}, PATIENTLY)))
  stop()
}

/**
 * A frame may be removed while its dialog is open, as adverts are. Until that is answered, Chromium loads no other frame of the
 * page and gives the process no input; and it ends as a whole when the answer comes after the frame is gone.
 */
export const endDialogsOfRemoved = (frame: ControlledFrame, dialogs: Dialogs): void => {
  frame.tree.on("removing", async ({ frame: inner, session }) => {
    if (dialogs.askingFrame !== inner.id) return
    // A frame that doesn't last is told to be gone before this is answered.
    await unlessGone(session.send("Runtime.evaluate", { expression: "0" }))
    if (dialogs.askingFrame === inner.id) dialogs.leaveBehind(frame.session)
  })
  frame.tree.on("removed", (inner) => {
    if (dialogs.askingFrame === inner.id) void replaceDialog(frame, dialogs)
  })
}
