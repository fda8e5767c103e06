/*
 * Counts the frames that `HiddenFrames` opens and leaves open, with fake frames and a fake clock.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest"
import type { HiddenFrame } from "./hidden-frame.ts"
import { HiddenFrames } from "./hidden-frames.ts"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it("keeps one frame for the next site's icon, and closes none that is in use", async () => {
  const open = new Set<HiddenFrame>()
  let opened = 0
  const frames = new HiddenFrames(async () => {
    const frame = { isGone: false, close: () => open.delete(frame) } as unknown as HiddenFrame
    open.add(frame)
    opened++
    return frame
  })
  const fetchIcon = () => frames.borrow(async () => {})
  // Three at once need three frames. After 3 idle seconds all but one close.
  await Promise.all([fetchIcon(), fetchIcon(), fetchIcon()])
  await vi.advanceTimersByTimeAsync(5_000)
  expect(open.size).toBe(1)
  await vi.advanceTimersByTimeAsync(50_000)
  const slow = Promise.withResolvers<void>()
  const download = frames.borrow(() => slow.promise)
  const cookies = frames.share(() => slow.promise)
  await vi.advanceTimersByTimeAsync(120_000)
  // The download took the kept frame, 55 seconds old, and the shared one was the fourth opened.
  expect([open.size, opened]).toEqual([2, 4])
  slow.resolve()
  await Promise.all([download, cookies])
  // 3 seconds and then 60 more close the last ones, so 70 are enough.
  await vi.advanceTimersByTimeAsync(70_000)
  expect(open.size).toBe(0)
})
