import type { NativePage } from "./page.ts"
import { processIdOf } from "./renderer-process.ts"

const CRASH_TIMEOUT_MS = 2_000

/** Ends the page's process, which may hang, and loads the page again in a new one. */
export const forceReload = (page: NativePage): void => {
  const { frame } = page
  if (frame === undefined) {
    page.reload()
    return
  }
  const processId = processIdOf(frame.tree)
  const timer = setTimeout(() => {
    if (processId !== undefined) process.kill(processId, "SIGKILL")
  }, CRASH_TIMEOUT_MS)
  const stop = page.on("event", ({ _tag }) => {
    if (_tag !== "RendererGone") return
    clearTimeout(timer)
    stop()
    page.reload()
  })
  // A page that crashes can't say that it did.
  frame.session.send("Page.crash", {}, { timeout: CRASH_TIMEOUT_MS }).catch(() => {})
}
