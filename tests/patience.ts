import { expect, vi } from "vitest"

/** A busy machine takes seconds for what an idle one does at once. */
export const PATIENCE = { timeout: 30_000, interval: 20 }

/** For what is tried again after a pause: only that ends a word, and lets a question hear its answer. */
export const PAUSING = { ...PATIENCE, interval: 1_000 }

/** Waits until the value is the expected one. */
export const eventually = (read: () => unknown, expected: unknown): Promise<void> =>
  vi.waitFor(async () => expect(await read()).toEqual(expected), PATIENCE)
