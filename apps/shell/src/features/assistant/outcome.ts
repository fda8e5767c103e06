import type { AgencyRequest } from "@ferrune/protocol"
import { Effect } from "effect"

/** What an operation tells the user, in French. */
export interface Outcome {
  readonly ok: boolean
  readonly message: string
  readonly value?: string
  /** Runs once the reply is out, since it may change what is shown. */
  readonly afterwards?: () => void
}

export type Operation = (request: AgencyRequest) => Effect.Effect<Outcome>

export const done = (message = "", value?: string): Outcome => ({
  ok: true,
  message,
  ...(value !== undefined && { value }),
})

export const refused = (message: string): Outcome => ({ ok: false, message })

/** Whatever goes wrong, the user reads this one sentence; the reason is only logged. */
export const orElseTell =
  (sentence: string) =>
  <Failure>(task: Effect.Effect<Outcome, Failure>): Effect.Effect<Outcome> =>
    Effect.catchCause(task, (cause) =>
      Effect.as(Effect.logDebug("An operation of the assistant failed", cause), refused(sentence)),
    )

/** The task's text becomes the value of the reply. */
export const asValue = <Failure>(task: Effect.Effect<string, Failure>, failure: string): Effect.Effect<Outcome> =>
  task.pipe(
    Effect.map((value) => done("", value)),
    orElseTell(failure),
  )
