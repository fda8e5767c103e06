import { type ControlError, fail } from "@ferrune/control"
import { Effect } from "effect"

export const DEFAULT_TIMEOUT_MS = 10_000

/** For what a page that hangs, or waits for the next one's server, doesn't answer. */
export const inTime = <Value>(
  work: Effect.Effect<Value, ControlError>,
  timeoutMs = DEFAULT_TIMEOUT_MS,
): Effect.Effect<Value, ControlError> =>
  Effect.timeoutOrElse(work, {
    duration: timeoutMs,
    orElse: () => Effect.fail(fail("Timeout", "The page did not answer in time")),
  })
