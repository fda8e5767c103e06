import { Effect, Stream } from "effect"

/** Runs the handler for one event after the other. A handler that fails is logged, and the next event is handled. */
export const forEachEvent = <Event, Failure, Needs>(
  events: Stream.Stream<Event>,
  handle: (event: Event) => Effect.Effect<unknown, Failure, Needs>,
  what: string,
): Effect.Effect<void, never, Needs> =>
  Stream.runForEach(events, (event) =>
    Effect.suspend(() => handle(event)).pipe(
      Effect.catchCause((cause) => Effect.logError(`${what} failed`, cause)),
      Effect.asVoid,
    ),
  )
