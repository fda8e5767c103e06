import { afterAll, afterEach, beforeAll } from "vitest"

/**
 * Sets up what the tests of a file share. One that failed may have left that in any state, so the next test, or its own
 * next try, gets it anew.
 */
export const share = (setUp: () => Promise<void>, tearDown: () => Promise<void>): void => {
  beforeAll(setUp)
  afterEach(async ({ task }) => {
    if (task.result?.state !== "fail") return
    await tearDown()
    await setUp()
  })
  afterAll(tearDown)
}
