import { readdirSync, readFileSync } from "node:fs"

/** A process may end at any moment, and only Linux tells of processes in this way. */
const orElse = <Value>(absent: Value, read: () => Value): Value => {
  try {
    return read()
  } catch {
    return absent
  }
}

export const isRunning = (processId: number): boolean => {
  try {
    return process.kill(processId, 0)
  } catch (cause) {
    // Another user's process is there, though it takes no signal.
    return (cause as NodeJS.ErrnoException).code === "EPERM"
  }
}

const idsIn = (folder: string): ReadonlyArray<number> =>
  orElse([], () => readdirSync(folder).map(Number).filter(Number.isInteger))

export const processIds = (): ReadonlyArray<number> => idsIn("/proc")

export const threadIds = (processId: number): ReadonlyArray<number> => idsIn(`/proc/${processId}/task`)

/** One of the files in which the system describes a process; empty when there is none. */
export const readProcess = (id: number | "self", file: string): string =>
  orElse("", () => readFileSync(`/proc/${id}/${file}`, "utf8"))
