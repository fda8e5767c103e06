import { Clock, Effect } from "effect"

const STEP_MS = 1000 / 120

/** Takes a step 120 times a second with the share of the time that has passed, up to 1 or until a step answers false. */
export const animate = (milliseconds: number, step: (share: number) => boolean): Effect.Effect<void> =>
  Effect.gen(function* () {
    const start = yield* Clock.monotonicTimeNanos
    let share = 0
    do {
      yield* Effect.sleep(STEP_MS)
      const elapsed = Number((yield* Clock.monotonicTimeNanos) - start) / 1e6
      share = Math.min(1, elapsed / milliseconds)
    } while (step(share) && share < 1)
  })
