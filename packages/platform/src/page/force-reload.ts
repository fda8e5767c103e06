import { signalProcess } from "../chromium/signal-process.ts"
import type { NativePage } from "./page.ts"
import { findSilentProcess } from "./renderer-process.ts"

const CRASH_TIMEOUT_MS = 2_000

/** Ends the page's process, which may hang, and loads the page again in a new one. */
export const forceReload = async (page: NativePage): Promise<void> => {
  const { frame } = page
  if (frame === undefined || frame.session.isCrashed) return page.reload()
  let isGone = false
  const stop = page.on("event", ({ _tag }) => {
    if (_tag !== "RendererGone") return
    isGone = true
    stop()
    page.reload()
  })
  // A page that crashes can't say that it did.
  await frame.session.send("Page.crash", {}, { timeout: CRASH_TIMEOUT_MS }).catch(() => {})
  if (isGone) return
  // A process that was handed a new document while it hung takes no more orders.
  const processId = await findSilentProcess(page.pages.devtools, frame.tree)
  if (processId && !isGone) signalProcess(processId, "SIGKILL")
}
