import { Cause, Effect } from "effect"

/** The answer to a question of the engine. When it fails that is logged, and the engine gets the safe one. */
export const safeAnswer = <Answer, Safe>(
  answer: Effect.Effect<Answer>,
  safe: Safe,
  what: string,
): Effect.Effect<Answer | Safe> =>
  Effect.catchCause(answer, (cause) =>
    Effect.as(Cause.hasInterruptsOnly(cause) ? Effect.void : Effect.logError(`${what} failed`, cause), safe),
  )
