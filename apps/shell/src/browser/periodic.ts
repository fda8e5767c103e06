/*
 * Starts the background loops that sample page colors, run the memory saver and archive idle tabs.
 * They share one helper and differ only in pause and job, and the first run comes after one full
 * pause.
 */
import { type Duration, Effect, Schedule } from "effect"
import { ARCHIVE_CHECK_MS } from "../storage/archive.ts"
import type { BrowserContext } from "./context.ts"
import { shownTabs } from "./shown-tabs.ts"

const EDGE_CHECK: Duration.Input = "1 second"
const LIFECYCLE_CHECK: Duration.Input = "1 minute"

/** What the browser does again and again, each run spaced from the end of the one before. */
export const startPeriodicJobs = (browser: BrowserContext): void => {
  // Causes are caught inside the repeat, so a failed run is logged and the next one still comes;
  // caught outside, one failure would end the loop.
  const every = (pause: Duration.Input, what: string, job: Effect.Effect<unknown>) =>
    browser.runFork(
      job.pipe(
        Effect.catchCause((cause) => Effect.logError(`${what} failed`, cause)),
        Effect.repeat(Schedule.spaced(pause)),
        Effect.delay(pause),
      ),
    )

  // Suspended so that shownTabs is asked again on every run, not once at the start.
  const sampleEdges = Effect.suspend(() => Effect.forEach(shownTabs(browser), browser.sampleEdge, { discard: true }))

  every(EDGE_CHECK, "Sampling the colours of the pages", sampleEdges)
  every(LIFECYCLE_CHECK, "The memory saver", Effect.sync(browser.manageTabs))
  every(ARCHIVE_CHECK_MS, "Archiving idle tabs", Effect.sync(browser.archiveIdleTabs))
}
