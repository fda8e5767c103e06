/*
 * Tests when a pause leads to a collection, mostly with a made-up heap and fake timers. `work`
 * adds garbage in MB, reports it, and lets the clock run on, so that a pause of over two seconds
 * gets the heap measured. The last test empties the real heap of this process.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { collectInPauses, ownHeap } from "./idle-collection.ts"

const MB = 1024 * 1024

const watchedHeap = (live: number) => {
  const heap = { live, garbage: 0, collections: 0 }
  const worked = collectInPauses({
    size: async () => (heap.live + heap.garbage) * MB,
    collect: async () => Object.assign(heap, { garbage: 0, collections: heap.collections + 1 }),
  })
  const work = (garbage: number, pause: number) => {
    heap.garbage += garbage
    worked()
    return vi.advanceTimersByTimeAsync(pause)
  }
  return { heap, work }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test("a heap is collected once the work has paused, and never in the middle of it", async () => {
  const { heap, work } = watchedHeap(10)
  // Each step comes after one second and restarts the two-second wait, so even 100 MB of garbage
  // stays until the work stops.
  for (let step = 0; step < 20; step++) await work(5, 1_000)
  expect(heap.collections).toBe(0)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(heap).toMatchObject({ garbage: 0, collections: 1 })
})

// The first pause collects, as nothing counts as kept yet. After that 10 MB need 3 MB of growth,
// reached at steps 4 and 7; 100 MB need a fifth, 20 MB, reached at step 5.
test.each([
  { live: 10, garbage: 1, collections: 3 },
  { live: 100, garbage: 5, collections: 2 },
])("$garbage MB of garbage beside $live MB wait for more", async ({ live, garbage, collections }) => {
  const { heap, work } = watchedHeap(live)
  for (let step = 0; step < 8; step++) await work(garbage, 60_000)
  expect(heap.collections).toBe(collections)
})

test("the main process can collect its own garbage", async () => {
  vi.useRealTimers()
  // A new WeakRef holds its target until the current job ends, so the check has to come after an
  // await.
  const dropped = new WeakRef({})
  await ownHeap.collect()
  expect(dropped.deref()).toBeUndefined()
})
