import type { Windows } from "../window/windows.ts"
import { unlessGone } from "./answers.ts"
import type { ControlledFrame } from "./controlled-frame.ts"
import type { NativePage } from "./page.ts"

const EVERY_MS = 1_000
const PATIENCE_MS = 700

/** A page that hangs hears no key. In full screen its window then listens in its place, so that Escape and F11 lead out. */
export const keepWayOut = (windows: Windows, pages: () => ReadonlyArray<NativePage>): void => {
  const asked = new Set<ControlledFrame>()
  const ask = async (frame: ControlledFrame): Promise<void> => {
    asked.add(frame)
    const timer = setTimeout(() => frame.tell("takeKeyboard"), PATIENCE_MS)
    await unlessGone(frame.session.send("Runtime.getIsolateId", undefined, { timeout: 0 }))
    clearTimeout(timer)
    asked.delete(frame)
    frame.tell("giveKeyboardBack")
  }
  setInterval(() => {
    if (!windows.all.some(({ isFullScreen }) => isFullScreen)) return
    for (const { frame, isShown, view } of pages())
      if (frame && isShown && view.window?.isFullScreen && !asked.has(frame)) void ask(frame)
  }, EVERY_MS).unref()
}
