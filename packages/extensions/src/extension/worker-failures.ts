import type { DevToolsSession } from "@ferrune/platform"
import type { Protocol } from "devtools-protocol"

export type WorkerFailure = Protocol.ServiceWorker.ServiceWorkerErrorMessage

const CONSEQUENCE = /^Failed to register a ServiceWorker/

/** Chromium tells of most errors twice, and of some only what came of them. */
const causesIn = (failures: ReadonlyArray<WorkerFailure>): ReadonlyArray<WorkerFailure> => {
  const causes = failures.filter(
    ({ errorMessage }, index) =>
      !CONSEQUENCE.test(errorMessage) && failures.findIndex((other) => other.errorMessage === errorMessage) === index,
  )
  const placed = causes.filter(({ sourceURL }) => sourceURL !== "")
  return placed.length > 0 ? placed : causes
}

/**
 * Hears of the workers that end before they have begun, through any page of an extension. They can't tell of it themselves:
 * what they log goes with them.
 */
export const hearFailedWorkers = async (
  page: DevToolsSession,
  tell: (worker: string, causes: ReadonlyArray<WorkerFailure>) => void,
): Promise<void> => {
  const running = new Set<string>()
  const failures = new Map<string, ReadonlyArray<WorkerFailure>>()
  // On a busy machine this can come before the news that the worker starts.
  page.on("ServiceWorker.workerErrorReported", ({ errorMessage }) => {
    const { versionId } = errorMessage
    if (!running.has(versionId)) failures.set(versionId, [...(failures.get(versionId) ?? []), errorMessage])
  })
  page.on("ServiceWorker.workerVersionUpdated", ({ versions }) => {
    for (const { versionId, runningStatus, scriptURL } of versions) {
      if (runningStatus === "starting") continue
      const causes = failures.get(versionId)
      failures.delete(versionId)
      if (runningStatus === "running") running.add(versionId)
      else running.delete(versionId)
      if (causes && runningStatus !== "running") tell(scriptURL, causesIn(causes))
    }
  })
  await page.send("ServiceWorker.enable")
}
