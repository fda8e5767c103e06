import { type Cause, Effect, Queue, Stream } from "effect"

interface EventBus<Event> {
  /** What is told from the subscription on. Who comes after the end hears only the last event. */
  readonly stream: Stream.Stream<Event>
  readonly emit: (event: Event) => void
  /** Tells the last event and ends every stream. */
  readonly end: (event: Event) => void
}

export const events = <Event>(): EventBus<Event> => {
  const subscribers = new Set<Queue.Queue<Event, Cause.Done>>()
  let last: { readonly event: Event } | undefined

  const emit = (event: Event) => {
    for (const queue of [...subscribers]) Queue.offerUnsafe(queue, event)
  }

  return {
    stream: Stream.callback<Event>((queue) => {
      if (last === undefined)
        return Effect.acquireRelease(
          Effect.sync(() => subscribers.add(queue)),
          () => Effect.sync(() => subscribers.delete(queue)),
        )
      Queue.offerUnsafe(queue, last.event)
      Queue.endUnsafe(queue)
      return Effect.void
    }),
    emit,
    end: (event) => {
      emit(event)
      last = { event }
      for (const queue of subscribers) Queue.endUnsafe(queue)
      subscribers.clear()
    },
  }
}
