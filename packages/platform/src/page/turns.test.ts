/*
 * Checks, with promises resolved by hand, that Turns holds back work beyond three and lets urgent
 * work pass.
 */
import { expect, it } from "vitest"
import { Turns } from "./turns.ts"

it("makes three things at a time, the urgent ones at once or next", async () => {
  const turns = new Turns()
  const begun: Array<string> = []
  const urgent = new Set(["shown"])
  const make = (name: string) => {
    const { promise, resolve } = Promise.withResolvers<void>()
    const made = turns.take(
      () => urgent.has(name),
      () => {
        begun.push(name)
        return promise
      },
    )
    return async () => {
      resolve()
      await made
    }
  }
  const [first, second] = ["a", "b", "c", "d", "e", "shown"].map(make)
  await Promise.resolve()
  expect(begun).toEqual(["a", "b", "c", "shown"])
  urgent.add("e")
  // Four are running, so ending a leaves three and begins nothing; ending b leaves two, and e,
  // urgent by now, overtakes d.
  await first?.()
  await second?.()
  await Promise.resolve()
  expect(begun).toEqual(["a", "b", "c", "shown", "e"])
})
