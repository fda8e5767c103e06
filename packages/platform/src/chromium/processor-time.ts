import { processIds, readProcess, threadIds } from "../processes.ts"

/** Of a thread, in milliseconds so far. */
export interface ProcessorTime {
  readonly ran: number
  /** It was ready to run, and others had the processors. */
  readonly waited: number
}

const TICKS_PER_SECOND = 100

export const timeOfThread = (processId: number, threadId = processId): ProcessorTime => {
  const [ran = 0, waited = 0] = readProcess(processId, `task/${threadId}/schedstat`).split(" ").map(Number)
  return { ran: ran / 1e6, waited: waited / 1e6 }
}

const workOfProcess = (id: number): number =>
  threadIds(id).reduce((sum, thread) => sum + timeOfThread(id, thread).ran, 0)

/** What the system says of a process after its name, which may hold anything. */
const statusOf = (id: number): ReadonlyArray<string> => {
  const status = readProcess(id, "stat")
  return status.slice(status.lastIndexOf(")")).split(" ")
}

/** Milliseconds since the process began. */
export const ageOfProcess = (id: number): number => {
  const [uptime = 0] = readProcess("self", "../uptime").split(" ").map(Number)
  return (uptime - Number(statusOf(id)[20]) / TICKS_PER_SECOND) * 1000
}

const runsPages = (id: number): boolean => {
  const command = readProcess(id, "cmdline")
  return command.includes("--type=renderer") && !command.includes("--extension-process")
}

/** How long all threads of each renderer ran so far. A Chromium leads a group of processes of its own. */
export const workOfRenderers = (chromiumId: number): ReadonlyMap<number, number> =>
  new Map(
    processIds()
      .filter((id) => Number(statusOf(id)[3]) === chromiumId && runsPages(id))
      .map((id) => [id, workOfProcess(id)]),
  )
