import type { DevTools } from "../devtools.ts"
import { processIds, readProcess, threadIds } from "../processes.ts"

/** Of a thread, in milliseconds so far. */
export interface ProcessorTime {
  readonly ran: number
  /** It was ready to run, and others had the processors. */
  readonly waited: number
}

const TICKS_PER_SECOND = 100

/** Of the process's first thread. */
export const timeOfThread = (processId: number): ProcessorTime => {
  const [ran = 0, waited = 0] = readProcess(processId, "schedstat").split(" ").map(Number)
  return { ran: ran / 1e6, waited: waited / 1e6 }
}

/** Cut to what Linux keeps of a name. */
const DRAWING_THREAD = "VizCompositorTh"

/** Of the thread that puts together whatever Chromium shows: it rests while nothing changes. Not a number where there is none. */
export const timeOfDrawing = async ({ browser }: DevTools): Promise<number> => {
  const { processInfo } = await browser.send("SystemInfo.getProcessInfo")
  const threads = threadIds(processInfo.find(({ type }) => type === "GPU")?.id ?? 0)
  const drawing = threads.find((id) => readProcess(id, "comm").trim() === DRAWING_THREAD)
  return (drawing && timeOfThread(drawing).ran) || Number.NaN
}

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

/** How long each renderer ran so far. A Chromium leads a group of processes of its own. */
export const workOfRenderers = (chromiumId: number): ReadonlyMap<number, number> =>
  new Map(
    processIds()
      .map((id) => [id, statusOf(id)] as const)
      .filter(([id, status]) => Number(status[3]) === chromiumId && runsPages(id))
      .map(([id, status]) => [id, ((Number(status[12]) + Number(status[13])) / TICKS_PER_SECOND) * 1000]),
  )
