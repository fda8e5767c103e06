/*
 * Checks how the environment's switches are read, both the value that comes out and the warnings
 * logged on the way.
 */
import { Effect, Logger } from "effect"
import { expect, test } from "vitest"
import { agentControlOf, type Environment, windowModeOf } from "./environment.ts"

/**
 * Runs the reader with a logger that collects messages in place of the usual output, so that a
 * test can compare them.
 */
const read = async <Value>(read: (environment: Environment) => Effect.Effect<Value>, environment: Environment) => {
  const warnings: Array<string> = []
  const logger = Logger.make(({ message }) => void warnings.push(String(message)))
  const value = await Effect.runPromise(read(environment).pipe(Effect.provide(Logger.layer([logger]))))
  return { value, warnings }
}

// Unset and empty both mean the default, without a warning. "Shown" falls back to it too, but
// warns once, as case matters.
test.each([
  [undefined, "shown", 0],
  ["", "shown", 0],
  ["background", "background", 0],
  ["Shown", "shown", 1],
])("VESK_WINDOW %j shows windows as %s", async (value, mode, warnings) => {
  const result = await read(windowModeOf, value === undefined ? {} : { VESK_WINDOW: value })
  expect(result.value).toBe(mode)
  expect(result.warnings).toHaveLength(warnings)
})

test("agent control follows VESK_CONTROL, and a wrong value is named and ignored", async () => {
  expect((await read(agentControlOf, { VESK_CONTROL: "1" })).value).toBe(true)
  expect((await read(agentControlOf, { VESK_CONTROL: "0" })).value).toBe(false)
  // Undefined rather than false: a wrong value must not pass for a choice to switch control off.
  expect(await read(agentControlOf, { VESK_CONTROL: "true" })).toEqual({
    value: undefined,
    warnings: ["VESK_CONTROL is not one of 0, 1; it is ignored"],
  })
})
