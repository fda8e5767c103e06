/*
 * Checks when a window may end, with pages that object and users who answer as the table says.
 */
import { expect, test, vi } from "vitest"
import { makeLeavingGuard } from "./leaving-guard.ts"

const STAY = [false, true]
const LEAVE = [true, true]

test.each([
  ["no page objects", [false, false], LEAVE, 0, true],
  ["the user leaves all that object", [true, true], LEAVE, 2, true],
  ["the user stays, and isn't asked about the rest", [true, true], STAY, 1, false],
])("a window ends or stays: %s", async (_, objections, answers, questions, ends) => {
  const asked: Array<number> = []
  const pages = objections.map((objects, at) => ({
    objects: async () => objects,
    ask: async () => {
      asked.push(at)
      return answers[at]!
    },
  }))
  const end = vi.fn()
  const guard = makeLeavingGuard(
    () => pages,
    () => end(guard()),
  )
  // The second call comes while the first still asks, and mustn't start another round of
  // questions.
  expect([guard(), guard()]).toEqual([false, false])
  await new Promise((resolve) => setTimeout(resolve))
  expect([asked.length, end.mock.calls]).toEqual([questions, ends ? [[true]] : []])
  // The consent held only while `end` ran, so a later attempt asks again.
  expect(guard()).toBe(false)
})
