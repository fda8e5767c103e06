import type { Effect, Fiber } from "effect"

/** Starts background work that ends with the browser. */
export type RunFork = <Value, Failure>(task: Effect.Effect<Value, Failure>) => Fiber.Fiber<Value, Failure>
