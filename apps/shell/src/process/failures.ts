import { Cause, Effect, Layer } from "effect"

const MAX_STRAYS = 20

/** Answers true that many times, and then never again. */
const makeGate = (limit: number): (() => boolean) => {
  let left = limit
  return () => left > 0 && left-- > 0
}

type LogStray = (what: string, cause: Cause.Cause<never>) => void

let logStray: LogStray = (what, cause) => Effect.runSync(Effect.logError(what, cause))

/** Errors that no code handled are logged, at first, and never end the browser. */
export const catchStrays = (): void => {
  const mayLog = makeGate(MAX_STRAYS)
  const stray = (what: string) => (error: unknown) => {
    if (!mayLog()) return
    try {
      logStray(what, Cause.die(error))
    } catch {
      // There is nothing left to tell it to.
    }
  }
  process.on("uncaughtException", stray("Uncaught exception"))
  process.on("unhandledRejection", stray("Unhandled rejection"))
}

/** Sends stray errors where everything else is logged. */
export const logStrays = Layer.effectDiscard(
  Effect.gen(function* () {
    const run = Effect.runForkWith(yield* Effect.context<never>())
    logStray = (what, cause) => void run(Effect.logError(what, cause))
  }),
)
