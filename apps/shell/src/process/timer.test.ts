/*
 * Checks the timer on a test clock: which action wins, what happens while one runs, and that
 * nothing runs after its scope has closed.
 */
import { Effect, Exit, Scope } from "effect"
import { TestClock } from "effect/testing"
import { expect, it } from "vitest"
import { makeTimer, type Timer } from "./timer.ts"

/**
 * Gives back the names in the order in which the actions finished within one virtual second. An
 * action notes its name only after the time it takes.
 */
const ran = async (use: (timer: Timer, run: (name: string, takes?: number) => Effect.Effect<void>) => void) => {
  const names: Array<string> = []
  const run = (name: string, takes = 0) =>
    Effect.delay(
      Effect.sync(() => void names.push(name)),
      takes,
    )
  await Effect.runPromise(
    Effect.gen(function* () {
      const timer = yield* makeTimer
      use(timer, run)
      yield* TestClock.adjust(1000)
    }).pipe(Effect.scoped, Effect.provide(TestClock.layer())),
  )
  return names
}

it("keeps the first action while it waits, or replaces it", async () => {
  expect(
    await ran((timer, run) => {
      // The second action is dropped although it would be due sooner, at 100 rather than 350.
      timer.startIfIdle(350, run("a"))
      timer.startIfIdle(100, run("b"))
    }),
  ).toEqual(["a"])
  expect(
    await ran((timer, run) => {
      timer.restart(350, run("a"))
      timer.restart(100, run("b"))
    }),
  ).toEqual(["b"])
  expect(
    await ran((timer, run) => {
      // Cancelling leaves the timer idle, or "b" would be turned away.
      timer.restart(350, run("a"))
      timer.cancel()
      timer.startIfIdle(0, run("b"))
    }),
  ).toEqual(["b"])
})

it("lets an action that has begun end, and schedules the next meanwhile", async () => {
  expect(
    await ran((timer, run) => {
      // The action begins at 100 and schedules "next" for 150, while its own part lasts until 600.
      // So the timer must count as idle once an action has begun, and must not interrupt it.
      timer.restart(
        100,
        Effect.andThen(
          Effect.sync(() => timer.startIfIdle(50, run("next"))),
          run("first", 500),
        ),
      )
    }),
  ).toEqual(["next", "first"])
})

it("ends with its scope", async () => {
  const names: Array<string> = []
  await Effect.runPromise(
    Effect.gen(function* () {
      const scope = yield* Scope.make()
      const timer = yield* Scope.provide(makeTimer, scope)
      const late = Effect.sync(() => void names.push("late"))
      timer.restart(100, late)
      // Closing has to stop the action that waits, and the restart after it must do nothing. The
      // second that follows would be long enough for either to show up.
      yield* Scope.close(scope, Exit.void)
      timer.restart(100, late)
      yield* TestClock.adjust(1000)
    }).pipe(Effect.provide(TestClock.layer())),
  )
  expect(names).toEqual([])
})
