/*
 * Checks makeThrottle on fake timers: what passes at once, what waits for the interval, and what
 * end still hands on.
 */
import { afterEach, expect, test, vi } from "vitest"
import { makeThrottle } from "./throttle.ts"

afterEach(() => void vi.useRealTimers())

test("the first value of a burst passes at once, the last one when the interval ends, and none is lost at the end", () => {
  vi.useFakeTimers()
  const passed: Array<number> = []
  const throttle = makeThrottle(50, (value: number) => passed.push(value))
  for (const value of [1, 2, 3]) throttle.give(value)
  expect(passed).toEqual([1])
  vi.advanceTimersByTime(50)
  expect(passed).toEqual([1, 3])
  // The timer that passed 3 started no new interval, so 4 passes at once and 5 waits.
  vi.advanceTimersByTime(5)
  throttle.give(4)
  throttle.give(5)
  expect(passed).toEqual([1, 3, 4])
  throttle.end()
  // Shows that end cleared the timer, as 5 isn't passed a second time.
  vi.advanceTimersByTime(100)
  expect(passed).toEqual([1, 3, 4, 5])
})
