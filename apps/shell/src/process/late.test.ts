/*
 * Checks that a lazily loaded thing loads once, on first use, and gets its calls in order.
 */
import { expect, test } from "vitest"
import { late } from "./late.ts"

test("nothing loads before the first call, and calls arrive once and in their order", async () => {
  const log: Array<string> = []
  const file = Promise.withResolvers<void>()
  const printer = late(async () => {
    log.push("load")
    await file.promise
    return { print: (text: string) => log.push(text) }
  })
  // Preparing the function loads nothing yet.
  const print = printer.calling((made) => made.print)
  expect([printer.ifLoaded(), ...log]).toEqual([undefined])
  // Both calls are made while the load still hangs, so they have to share it and keep their order.
  const printed = [print("first"), print("second")]
  file.resolve()
  await Promise.all(printed)
  await print("third")
  expect(log).toEqual(["load", "first", "second", "third"])
  expect(printer.ifLoaded()).toBeDefined()
})
