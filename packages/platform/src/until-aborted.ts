import { once } from "node:events"

const whenAborted = async (signal: AbortSignal): Promise<never> => {
  if (!signal.aborted) await once(signal, "abort")
  throw signal.reason
}

/** Fails with the signal's reason as soon as that aborts, however long the work goes on. */
export const untilAborted = <Result>(work: Promise<Result>, signal?: AbortSignal): Promise<Result> =>
  signal ? Promise.race([work, whenAborted(signal)]) : work
