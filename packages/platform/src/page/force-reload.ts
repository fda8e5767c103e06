import type { NativePage } from "./page.ts"

const CRASH_TIMEOUT_MS = 3_000

/** Ends the page's process, which may hang, and loads the page again in a new one. */
export const forceReload = (page: NativePage): void => {
  const { frame } = page
  if (frame === undefined || frame.session.isCrashed) {
    page.reload()
    return
  }
  // A process that was handed a new document while it hung takes no more orders. It ends with its last frame.
  const timer = setTimeout(
    () => {
      stop()
      if (page.frame === frame) page.replaceFrame()
    },
    page.navigation.isLeaving ? 0 : CRASH_TIMEOUT_MS,
  )
  const stop = page.on("event", ({ _tag }) => {
    if (_tag !== "RendererGone") return
    clearTimeout(timer)
    stop()
    page.reload()
  })
  // A page that crashes can't say that it did.
  frame.session.send("Page.crash", {}, { timeout: CRASH_TIMEOUT_MS }).catch(() => {})
}
