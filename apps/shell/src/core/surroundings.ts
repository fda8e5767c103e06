/*
 * Gathers the engine, window, storage, archive and clock services into one plain object, by
 * running a single Effect. The fork function is made before the object, because the background
 * writes are built on it and it is also handed out as `runFork`. Work forked with it belongs to
 * the scope in which this Effect runs, so closing that scope interrupts whatever is still going.
 */
import { Desktop, Engine, UiHost, WindowHost } from "@ferrune/engine"
import { Cause, Clock, Effect, FiberSet } from "effect"
import type { RunFork } from "../process/run-fork.ts"
import { ArchiveStore } from "./storage/archive-store.ts"
import { makeBackgroundWrites } from "./storage/background-writes.ts"
import { Storage } from "./storage/storage.ts"

/**
 * Closing the scope ends running work by interruption, so a cause made of nothing else is passed
 * over in silence. One that also holds a failure or a defect is logged.
 */
const logFailure = (cause: Cause.Cause<unknown>) =>
  Cause.hasInterruptsOnly(cause) ? Effect.void : Effect.logError("Background work failed", cause)

/** No caller waits for background work, so a failure is told here. */
const makeRunner = Effect.map(
  FiberSet.makeRuntime<never>(),
  (run): RunFork =>
    (task) =>
      run(Effect.tapCause(task, logFailure)),
)

/** What the three cores stand on. */
export const makeSurroundings = Effect.gen(function* () {
  const desktop = yield* Desktop
  const storage = yield* Storage
  const clock = yield* Clock.Clock
  const runFork = yield* makeRunner
  return {
    engine: yield* Engine,
    windows: yield* WindowHost,
    uiHost: yield* UiHost,
    desktop,
    userData: desktop.path("userData"),
    storage,
    ...makeBackgroundWrites(storage, runFork),
    archives: yield* ArchiveStore,
    scope: yield* Effect.scope,
    runFork,
    /** Wall-clock milliseconds. */
    now: () => clock.currentTimeMillisUnsafe(),
  }
})

export type Surroundings = Effect.Success<typeof makeSurroundings>
