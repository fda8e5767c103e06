/*
 * Checks the pace, the limit and the order of a line with numbers that count up from 0.
 */
import { afterEach, expect, test, vi } from "vitest"
import { makeLine } from "./line.ts"

afterEach(() => vi.useRealTimers())

test("a few things pass at once, and a flood passes slowly, in order, up to an end", async () => {
  vi.useFakeTimers()
  const passed: Array<number> = []
  const add = makeLine<number>((items) => passed.push(...items))
  add(0)
  await vi.advanceTimersByTimeAsync(0)
  expect(passed).toEqual([0])
  const isTaken = Array.from({ length: 20_000 }, (_, at) => add(at + 1))
  // No turn runs while the array is filled, so exactly 10,000 wait and the next is refused.
  expect(isTaken.indexOf(false)).toBe(10_000)
  await vi.advanceTimersByTimeAsync(1_000)
  const first = passed.length
  await vi.advanceTimersByTimeAsync(1_000)
  // The 1,000 saved up and 500 earned, then 500 each second, give or take 50.
  expect([first, passed.length - first]).toEqual([expect.closeTo(1_500, -2), expect.closeTo(500, -2)])
  expect(passed).toEqual(passed.map((_, at) => at))
})
