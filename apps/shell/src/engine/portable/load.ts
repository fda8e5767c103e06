/*
 * Keeps a loading flag together with a `Deferred` that all waiters share: `start` renews it if it
 * is done, `settle` completes it.
 */
import { Deferred, Effect } from "effect"

/** The load under way, which anyone may wait for. */
export interface Load {
  readonly isLoading: () => boolean
  readonly settled: Effect.Effect<void>
  readonly start: () => void
  readonly settle: () => void
}

export const makeLoad = (): Load => {
  let settled = Deferred.makeUnsafe<void>()
  let isLoading = false
  return {
    isLoading: () => isLoading,
    settled: Effect.suspend(() => Deferred.await(settled)),
    start: () => {
      // A start during a load keeps the `Deferred`, or those who already wait on it would never be
      // released.
      if (Deferred.isDoneUnsafe(settled)) settled = Deferred.makeUnsafe()
      isLoading = true
    },
    settle: () => {
      isLoading = false
      Deferred.doneUnsafe(settled, Effect.void)
    },
  }
}
