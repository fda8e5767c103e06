/*
 * Plays the news of one worker in different orders and checks which errors `hearFailedWorkers`
 * passes on: those noted while the worker wasn't known to run, told once it stops.
 */
import { type DevToolsSession, Emitter } from "@ferrune/platform"
import { expect, it } from "vitest"
import { hearFailedWorkers } from "./worker-failures.ts"

const SCRIPT = "chrome-extension://id/worker.js"

// In the second case the first `stopped` finds no error noted, `starting` is skipped, and
// `stopping` tells. In the last, `stopped` ends the running state, so the error of the second
// start counts.
it.each([
  ["fails as it starts", ["starting", "an error", "stopping", "stopped"], ["an error"]],
  ["fails before the news of its start", ["stopped", "an error", "starting", "stopping"], ["an error"]],
  ["fails later, which it tells itself", ["starting", "running", "an error", "stopping"], []],
  [
    "fails only at its second start",
    ["starting", "running", "stopped", "starting", "an error", "stopped"],
    ["an error"],
  ],
])("a worker that %s", async (_, news, told) => {
  // Only `on` and `send` are used of the session.
  const page = Object.assign(new Emitter<Record<string, unknown>>(), { send: async () => {} })
  const heard: Array<string> = []
  await hearFailedWorkers(page as unknown as DevToolsSession, (worker, causes) => {
    expect(worker).toBe(SCRIPT)
    heard.push(...causes.map(({ errorMessage }) => errorMessage))
  })
  for (const one of news)
    if (one === "an error")
      page.emit("ServiceWorker.workerErrorReported", {
        errorMessage: { versionId: "1", errorMessage: one, sourceURL: SCRIPT, lineNumber: 1 },
      })
    else
      page.emit("ServiceWorker.workerVersionUpdated", {
        versions: [{ versionId: "1", runningStatus: one, scriptURL: SCRIPT }],
      })
  expect(heard).toEqual(told)
})
