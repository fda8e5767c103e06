import { processIds, readProcess, threadIds } from "../processes.ts"

/** The milliseconds that a thread ran or waited for a processor so far: a busy one shows also on a crowded machine. */
export const demandOfThread = (processId: number, threadId = processId): number => {
  const [ran = 0, waited = 0] = readProcess(processId, `task/${threadId}/schedstat`).split(" ").map(Number)
  return (ran + waited) / 1e6
}

const demandOfProcess = (id: number): number =>
  threadIds(id).reduce((sum, thread) => sum + demandOfThread(id, thread), 0)

const groupOf = (id: number): number => {
  const status = readProcess(id, "stat")
  return Number(status.slice(status.lastIndexOf(")")).split(" ")[3])
}

const runsPages = (id: number): boolean => {
  const command = readProcess(id, "cmdline")
  return command.includes("--type=renderer") && !command.includes("--extension-process")
}

/** The same for all threads of each renderer of a Chromium, which leads a group of processes of its own. */
export const demandOfRenderers = (chromiumId: number): ReadonlyMap<number, number> =>
  new Map(
    processIds()
      .filter((id) => groupOf(id) === chromiumId && runsPages(id))
      .map((id) => [id, demandOfProcess(id)]),
  )
