import { appendFileSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { inspect } from "node:util"

const RUN_LOG = "runs.log"
const MARK = "running.json"
const FATAL_REPORT = "fatal-error.json"
const KEPT_LINES = 200

/** A run that is still going on, or that came to its end without a word. */
interface Run {
  readonly processId: number
  /** Another one after each start of the machine. */
  readonly boot: string
  /** How many processes the system has ended since then for want of memory. */
  readonly endedForMemory: string
}

const readOr = (absent: string, path: string): string => {
  try {
    return readFileSync(path, "utf8")
  } catch {
    return absent
  }
}

/** Only Linux tells what lies behind the end of a process. */
const thisRun = (): Run => ({
  processId: process.pid,
  boot: readOr("", "/proc/sys/kernel/random/boot_id").trim(),
  endedForMemory: /^oom_kill (\d+)/m.exec(readOr("", "/proc/vmstat"))?.[1] ?? "",
})

const causeOf = (left: Run, now: Run, report: string): string => {
  if (report.includes(`"processId": ${left.processId},`)) return `broke down, as ${FATAL_REPORT} tells`
  if (left.boot !== now.boot) return "ended together with the machine"
  if (left.endedForMemory !== now.endedForMemory) return "was killed, most likely by the system for want of memory"
  return "was killed"
}

const readLeft = (mark: string): Run | undefined => {
  try {
    return JSON.parse(readFileSync(mark, "utf8")) as Run
  } catch {
    return undefined
  }
}

let write: (text: string, processId?: number) => void = () => {}

/** For whatever may turn out to be the reason that the browser ends. */
export const noteRun = (text: string): void => write(text)

/** Writes down when the browser starts and what ends it; of an end that left no time for that, the next start tells. */
export const keepRunLog = (folder: string): void => {
  const [log, mark] = [join(folder, RUN_LOG), join(folder, MARK)]
  write = (text, processId = process.pid) => {
    try {
      appendFileSync(log, `${new Date().toISOString()} ${processId} ${text}\n`, { mode: 0o600 })
    } catch {
      // No run fails for want of its log.
    }
  }
  const now = thisRun()
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    const left = readLeft(mark)
    if (left) write(causeOf(left, now, readOr("", join(folder, FATAL_REPORT))), left.processId)
    writeFileSync(log, readOr("", log).split("\n").slice(-KEPT_LINES).join("\n"), { mode: 0o600 })
    writeFileSync(mark, JSON.stringify(now), { mode: 0o600 })
  } catch (cause) {
    console.error("What ends the browser can't be written down", cause)
  }
  write("started")
  Object.assign(process.report, {
    reportOnFatalError: true,
    directory: folder,
    filename: FATAL_REPORT,
    excludeEnv: true,
    excludeNetwork: true,
  })
  process.on("uncaughtExceptionMonitor", (error) => {
    if (process.listenerCount("uncaughtException") === 0) write(`failed: ${inspect(error)}`)
  })
  process.once("exit", (status) => {
    write(`ended with status ${status}`)
    rmSync(mark, { force: true })
  })
}
