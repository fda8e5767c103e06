import { type Duration, Effect, type Fiber } from "effect"

export interface Timer {
  /** Runs the action after the delay, in place of what was waiting. */
  readonly restart: (delay: Duration.Input, action: Effect.Effect<void>) => void
  /** Does nothing while another action waits. */
  readonly startIfIdle: (delay: Duration.Input, action: Effect.Effect<void>) => void
  readonly cancel: () => void
}

/** A one-shot timer whose waits end with whatever runs them. An action that has begun runs to its end. */
export const timerOn = (runFork: (wait: Effect.Effect<void>) => Fiber.Fiber<void>): Timer => {
  let waiting: Fiber.Fiber<void> | undefined
  let pending = false
  let turn = 0

  const cancel = () => {
    turn++
    pending = false
    waiting?.interruptUnsafe()
    waiting = undefined
  }

  const restart: Timer["restart"] = (delay, action) => {
    cancel()
    pending = true
    const mine = turn
    const wait = runFork(
      Effect.suspend(() => {
        if (mine !== turn) return Effect.void
        pending = false
        waiting = undefined
        return action
      }).pipe(Effect.delay(delay)),
    )
    // A wait without a delay may be over by now, its action running.
    if (mine === turn && pending) waiting = wait
  }

  const startIfIdle: Timer["startIfIdle"] = (delay, action) => {
    if (!pending) restart(delay, action)
  }

  return { restart, startIfIdle, cancel }
}

/** A one-shot timer that ends with its scope. */
export const makeTimer = Effect.gen(function* () {
  const runFork = Effect.runForkWith(yield* Effect.context())
  let closed = false
  const timer = timerOn((wait) => runFork(closed ? Effect.void : wait))
  yield* Effect.addFinalizer(() =>
    Effect.sync(() => {
      closed = true
      timer.cancel()
    }),
  )
  return timer
})
