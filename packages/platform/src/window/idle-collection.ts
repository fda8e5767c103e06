import type { DevToolsSession } from "../devtools.ts"
import { unlessGone } from "../unless-gone.ts"

/**
 * V8 sizes its heaps for speed: what a few seconds of work leave behind stays for half a minute or for good, and with it the
 * pictures of finished animations. Our own heaps are small enough to be emptied in a pause of the user's.
 */

interface Heap {
  /** In bytes, garbage included. */
  readonly size: () => Promise<number>
  readonly collect: () => Promise<unknown>
}

const PAUSE_MS = 2_000
/** A collection holds its thread for as long as the heap is large, so it has to be worth that. */
const LEAST_GROWTH = { bytes: 3 * 1024 * 1024, share: 0.2 }

/** Gives the function that tells of work. Once that has paused, the heap is collected if it has grown. */
export const collectInPauses = (heap: Heap): (() => void) => {
  let kept = 0
  let timer: NodeJS.Timeout | undefined
  const collect = async () => {
    timer = undefined
    const size = await heap.size()
    // V8 collects too, and buffers are given back only after a collection has ended.
    kept = Math.min(kept, size)
    if (timer !== undefined || size - kept < Math.max(LEAST_GROWTH.bytes, kept * LEAST_GROWTH.share)) return
    await heap.collect()
    kept = await heap.size()
  }
  return () => {
    timer = timer?.refresh() ?? setTimeout(() => void unlessGone(collect()), PAUSE_MS).unref()
  }
}

export const heapOf = (session: DevToolsSession): Heap => ({
  size: async () => {
    const { usedSize, embedderHeapUsedSize, backingStorageSize } = await session.send("Runtime.getHeapUsage")
    return usedSize + embedderHeapUsedSize + backingStorageSize
  },
  collect: () => session.send("HeapProfiler.collectGarbage"),
})

export const ownHeap: Heap = {
  size: async () => {
    const { heapTotal, arrayBuffers } = process.memoryUsage()
    return heapTotal + arrayBuffers
  },
  collect: async () => {
    // It talks to this very thread, and opens no port.
    const { Session } = await import("node:inspector/promises")
    const session = new Session()
    session.connect()
    await session.post("HeapProfiler.collectGarbage")
    session.disconnect()
  },
}
