/*
 * Checks which waiting keys are handed out, in what order, and which are lost to lateness, age or
 * a moved clock. Keys carry offsets in milliseconds from one shared start, and the tests about
 * clocks and age fake the time from there.
 */
import { expect, test, vi } from "vitest"
import type { TypedKey } from "../shared/keyboard/kept-keys.ts"
import { WaitingKeys } from "./waiting-keys.ts"

const now = Date.now()
const typed = (key: string, after: number, isStray = false) => ({ key, time: now + after, age: 0, isStray }) as TypedKey
const textOf = (keys: ReadonlyArray<TypedKey>): string => keys.map(({ key }) => key).join("")

test("keys are given once, in the order of typing, and those that come too late for it are lost", () => {
  const keys = new WaitingKeys()
  for (const key of [typed("b", 60), typed("a", 0), typed("c", 120)]) keys.add(key)
  expect(textOf(keys.takeAll())).toBe("abc")
  // The last key taken was typed at 120, so with 20 ms of tolerance anything up to 100 is too
  // late: 60 is lost, 180 is kept.
  keys.add(typed("late", 60))
  keys.add(typed("d", 180))
  expect(textOf(keys.takeAll())).toBe("d")
})

test("what waits for a page goes on waiting when a program's turn ends", () => {
  const keys = new WaitingKeys()
  for (const key of [typed("p", 0), typed("x", 60, true), typed("q", 120)]) keys.add(key)
  expect(textOf(keys.takeStrays())).toBe("x")
  expect(textOf(keys.takeAll())).toBe("pq")
})

test.each([
  ["ahead", 3_600_000],
  ["back", -3_600_000],
])("a clock that is set %s costs no key", (_, change) => {
  vi.useFakeTimers({ now })
  try {
    const keys = new WaitingKeys()
    keys.drop()
    // `drop` has just set its limit to `now`. An hour back, that limit lies in the future, and
    // `add` must reset it or refuse the key.
    if (change < 0) vi.setSystemTime(now + change)
    keys.add(typed("a", Math.min(change, 0) + 1))
    if (change > 0) vi.setSystemTime(now + change)
    expect(textOf(keys.takeAll())).toBe("a")
  } finally {
    vi.useRealTimers()
  }
})

test("an old key is given to nobody, whether it waited in its document or here", () => {
  vi.useFakeTimers({ now })
  try {
    const keys = new WaitingKeys()
    keys.add(typed("a", 0))
    vi.advanceTimersByTime(16_000)
    // Its age alone puts it past the 15 seconds.
    keys.add({ ...typed("hung", 0), age: 16_000 })
    keys.add(typed("b", 16_000))
    expect(textOf(keys.takeAll())).toBe("b")
  } finally {
    vi.useRealTimers()
  }
})
