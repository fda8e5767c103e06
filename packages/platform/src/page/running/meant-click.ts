import type { NativePage } from "../page.ts"
import { whenDrawn } from "../scripts/frame-scripts.ts"

/** A frame that hangs takes no click either. */
const TOLD_WITHIN_MS = 100
const DRAWN_WITHIN_MS = 300

/**
 * Sends a program's click that is meant for these frames alone. A page can bring another site's frame under the pointer
 * after the main process has looked where the click will go.
 */
export const clickWithin = async (
  { frame }: NativePage,
  meant: ReadonlyArray<string>,
  send: () => Promise<unknown>,
): Promise<unknown> => {
  const all = frame?.tree.all ?? []
  const sessions = new Set(all.filter(({ id }) => meant.includes(id)).map(({ session }) => session))
  const others = all.filter(({ session }) => !sessions.has(session))
  const tell = (isRefusing: boolean) =>
    Promise.all(others.map((other) => frame?.tree.ask(other, "refuseClicks", isRefusing, TOLD_WITHIN_MS)))
  const ofOtherSites = all.filter(({ id, session }) => meant.includes(id) && session !== frame?.session)
  await tell(true)
  try {
    // Chromium leads the mouse past a frame of another site that hasn't drawn yet, or that the window hasn't.
    await Promise.all(ofOtherSites.map((other) => whenDrawn(other, DRAWN_WITHIN_MS)))
    await frame?.host.call("window.painted")
    return await send()
  } finally {
    void tell(false)
  }
}
