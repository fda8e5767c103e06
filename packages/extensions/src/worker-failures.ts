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
  const starting = new Map<string, Array<WorkerFailure>>()
  page.on("ServiceWorker.workerErrorReported", ({ errorMessage }) => {
    starting.get(errorMessage.versionId)?.push(errorMessage)
  })
  page.on("ServiceWorker.workerVersionUpdated", ({ versions }) => {
    for (const { versionId, runningStatus, scriptURL } of versions) {
      const failures = starting.get(versionId)
      if (runningStatus === "starting") starting.set(versionId, failures ?? [])
      else starting.delete(versionId)
      if (failures?.length && /^stop/.test(runningStatus)) tell(scriptURL, causesIn(failures))
    }
  })
  await page.send("ServiceWorker.enable")
}
