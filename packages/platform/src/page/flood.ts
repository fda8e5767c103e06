import { unlessGone } from "./answers.ts"
import type { PageFrame } from "./frame-tree.ts"
import type { NativePage } from "./page.ts"

/** What was on its way when a page was stopped still arrives for this long. */
const AFTERMATH_MS = 5_000
const PROBATION_MS = 30_000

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
