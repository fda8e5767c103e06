/*
 * Checks how `StoredItems` joins overlapping reads, with each DevTools reply held back until the
 * test settles it. A reply carries the index of its request, so the results show which request
 * served which caller.
 */
import type { Chromium } from "@ferrune/platform"
import { expect, test } from "vitest"
import { StoredItems } from "./stored-items.ts"

test("who asks while the same is read shares the next reading, and gets nothing older than the question", async () => {
  const readings: Array<PromiseWithResolvers<unknown>> = []
  const send = () => {
    const reading = Promise.withResolvers<unknown>()
    readings.push(reading)
    return reading.promise
  }
  const targetInfos = [{ targetId: "worker", url: "chrome-extension://one/worker.js" }]
  const devtools = {
    browser: { send: async () => ({ targetInfos }) },
    attach: async () => ({ send, detach: () => {} }),
  }
  const stored = new StoredItems({ devtools } as unknown as Chromium)
  // Attaching takes several asynchronous steps before anything is sent. Without the wait,
  // `readings[at]` could still be undefined, nothing would be resolved, and the read would hang.
  const finish = async (at: number) => {
    await expect.poll(() => readings.length).toBeGreaterThan(at)
    readings[at]?.resolve({ data: { at } })
  }

  const first = stored.read("one", "local", ["a"])
  const during = [stored.read("one", "local", ["a"]), stored.read("one", "local", ["a"])]
  await finish(0)
  expect(await first).toEqual({ at: 0 })
  await finish(1)
  expect(await Promise.all(during)).toEqual([{ at: 1 }, { at: 1 }])

  // Other keys make a reading of their own, index 2. Nothing reads `a` any more, so it starts
  // afresh as index 3.
  const [other, next] = [stored.read("one", "local", ["b"]), stored.read("one", "local", ["a"])]
  await finish(2)
  await finish(3)
  expect(await Promise.all([other, next])).toEqual([{ at: 2 }, { at: 3 }])
})
