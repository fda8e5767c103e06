/*
 * Starts four endless background jobs through the browser's runFork: syncing, sampling page
 * colours, the memory saver and archiving.
 */
import { type Duration, Effect, Schedule } from "effect"
import type { Cores } from "./core/cores.ts"
import { ARCHIVE_CHECK_MS } from "./core/storage/archive.ts"
import type { Sync } from "./features/sync/controller.ts"

const SYNC_CHECK: Duration.Input = "1 minute"
const EDGE_CHECK: Duration.Input = "1 second"
const LIFECYCLE_CHECK: Duration.Input = "1 minute"

/** What the browser does again and again, each run spaced from the end of the one before. */
export const startPeriodicJobs = (browser: Pick<Cores, "pictures" | "runFork" | "tabs">, sync: Sync): void => {
  // Failures are caught inside the repetition, defects included, so a failed run is logged and the
  // next still comes. Outside it, one failure would end the job for good. Only the first run waits
  // for firstAfter.
  const every = (pause: Duration.Input, what: string, job: Effect.Effect<unknown>, firstAfter = pause) =>
    browser.runFork(
      job.pipe(
        Effect.catchCause((cause) => Effect.logError(`${what} failed`, cause)),
        Effect.repeat(Schedule.spaced(pause)),
        Effect.delay(firstAfter),
      ),
    )

  // The 0 makes the first sync start at once; the other jobs first wait one pause.
  every(SYNC_CHECK, "Syncing", sync({ _tag: "Now" }), 0)
  every(EDGE_CHECK, "Sampling the colours of the pages", browser.pictures.sampleEdges)
  every(LIFECYCLE_CHECK, "The memory saver", Effect.sync(browser.tabs.manage))
  every(ARCHIVE_CHECK_MS, "Archiving idle tabs", Effect.sync(browser.tabs.archiveIdle))
}
