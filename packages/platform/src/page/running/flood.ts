import { unlessGone } from "../../unless-gone.ts"
import type { PageFrame } from "../frames/frame-tree.ts"
import type { NativePage } from "../page.ts"

/** What was on its way when a page was stopped still arrives for this long. */
const AFTERMATH_MS = 5_000
const PROBATION_MS = 30_000
/** More than it takes to load all the frames that a page can have. */
const MAX_NAVIGATIONS = 1_500
const NAVIGATIONS_WITHIN_MS = 20_000

const stoppedAt = new WeakMap<NativePage, number>()

/** Frames that flood the window hold up every page in it. Their scripts are stopped; those that go on all the same are ended. */
export const stopFlood = (page: NativePage, frames: ReadonlyArray<PageFrame>): void => {
  const since = performance.now() - (stoppedAt.get(page) ?? Number.NEGATIVE_INFINITY)
  if (since < AFTERMATH_MS) return
  stoppedAt.set(page, performance.now())
  for (const session of new Set(frames.map((frame) => frame.session)))
    void unlessGone(
      session.send(since < PROBATION_MS ? "Page.crash" : "Runtime.terminateExecution", {}, { timeout: 0 }),
    )
}

/**
 * A navigation costs a page microseconds and Chromium milliseconds, so that no brake is in time for a burst of them.
 * Chromium limits those of each frame, but a page can have any number of frames.
 */
export const watchNavigations = (page: NativePage): void => {
  let count = 0
  let since = 0
  page.on("event", ({ _tag }) => {
    if (_tag !== "StartedNavigation") return
    if (performance.now() - since > NAVIGATIONS_WITHIN_MS) [count, since] = [0, performance.now()]
    if (++count < MAX_NAVIGATIONS) return
    count = 0
    stopFlood(page, page.frames)
  })
}
