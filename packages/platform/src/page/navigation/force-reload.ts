import { signalProcess } from "../../chromium/signal-process.ts"
import type { NativePage } from "../page.ts"
import { isHanging } from "../running/hang-watch.ts"
import { findSilentProcess } from "../running/renderer-process.ts"

const CRASH_TIMEOUT_MS = 2_000

const endProcess = async (page: NativePage): Promise<void> => {
  const { frame } = page
  if (frame === undefined || frame.session.isCrashed) return
  const gone = Promise.withResolvers<true>()
  const stop = page.on("event", ({ _tag }) => (_tag === "RendererGone" || _tag === "Destroyed") && gone.resolve(true))
  // A page that crashes can't say that it did.
  const asked = frame.session.send("Page.crash", {}, { timeout: CRASH_TIMEOUT_MS }).catch(() => {})
  if (!(await Promise.race([gone.promise, asked]))) {
    // A process that was handed a new document while it hung takes no more orders.
    const processId = await Promise.race([gone.promise, findSilentProcess(page.pages.devtools, frame.tree)])
    if (typeof processId === "number") signalProcess(processId, "SIGKILL")
    if (processId !== undefined) await gone.promise
  }
  stop()
}

/** Ends the page's process, which may hang, and loads the page again in a new one, or where it was on its way to. */
export const forceReload = async (page: NativePage): Promise<void> => {
  const { destination } = page.navigation
  await endProcess(page)
  if (destination === undefined) page.reload()
  else await page.load(destination)
}

/** From a page that hangs nothing leads to another of its site, unless its process ends. Every other page stays as it is. */
export const endIfHanging = async (page: NativePage, signal: AbortSignal): Promise<void> => {
  if ((await isHanging(page)) && !signal.aborted) await endProcess(page)
}
