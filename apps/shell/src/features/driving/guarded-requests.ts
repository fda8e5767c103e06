import type { ControlError } from "@ferrune/control"
import type { Page } from "@ferrune/engine"
import { Deferred, Effect, Exit } from "effect"

/** Whether the user lets agents use the site of this address. */
export type GuardSite = (url: string) => Effect.Effect<void, ControlError>

/**
 * Any page may lead an agent on to another site. The user is asked about that before a request for it goes out, and the work
 * fails when they refuse. Gives also whether the answer came only after the work was done, unless nothing waits for that.
 */
export const guardingRequests = Effect.fnUntraced(function* <Value>(
  { guardRequests }: Pick<Page, "guardRequests">,
  guardSite: GuardSite,
  work: Effect.Effect<Value, ControlError>,
  isAwaited = true,
) {
  const context = yield* Effect.context<never>()
  const refused = Deferred.makeUnsafe<never, ControlError>()
  const asked = new Set<Promise<boolean>>()
  const mayRequest = (url: string) => {
    const answer = Effect.match(guardSite(url), {
      onSuccess: () => true,
      onFailure: (error) => {
        Deferred.doneUnsafe(refused, Exit.fail(error))
        return false
      },
    })
    const asking = Effect.runPromiseWith(context)(answer).finally(() => asked.delete(asking))
    asked.add(asking)
    return asking
  }
  yield* Effect.acquireRelease(
    Effect.sync(() => guardRequests?.(mayRequest)),
    (stop) => Effect.sync(() => stop?.()),
  )
  const value = yield* Effect.raceFirst(work, Deferred.await(refused))
  const isLate = isAwaited && asked.size > 0
  if (isLate) yield* Effect.promise(() => Promise.all(asked))
  if (isAwaited && Deferred.isDoneUnsafe(refused)) yield* Deferred.await(refused)
  return { value, isLate }
}, Effect.scoped)
