/*
 * Runs the alarms of two extensions on one fake clock, to see that an absurd time in one doesn't
 * disturb the other.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { type Alarm, makeAlarms } from "./alarms.ts"
import type { Caller } from "./api.ts"
import { argumentsOf } from "./arguments.ts"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

class Extension {
  readonly tell = vi.fn()
  alarms: ReadonlyArray<Alarm> = []
  /**
   * The values are the extension itself, so what a change assigns is what the next read finds.
   */
  readonly kept = { values: this, change: (part: { alarms: ReadonlyArray<Alarm> }) => void Object.assign(this, part) }
}

test("an alarm at an impossible time leaves those of others alone", () => {
  const [odd, other] = [new Extension(), new Extension()]
  const { api } = makeAlarms({ all: () => [odd, other] as unknown as ReadonlyArray<LoadedExtension> })
  const create = (extension: object, wanted: object) =>
    api["alarms.create"]?.(
      { extension } as Caller,
      ...(argumentsOf("alarms.create", ["a", wanted]) as [string, object]),
    )
  // Minus 1e305 minutes is a finite number, but in milliseconds it is more than a double can hold.
  // The period makes the alarm a repeating one.
  create(odd, { delayInMinutes: -1e305, periodInMinutes: 1 })
  create(other, { delayInMinutes: 2 })
  // Three minutes are enough for the alarm at two, which has no period and so may ring just once.
  vi.advanceTimersByTime(3 * 60_000)
  expect(other.tell).toHaveBeenCalledOnce()
  expect(odd.alarms).toMatchObject([{ scheduledTime: expect.toSatisfy((time) => time > Date.now()) }])
})
