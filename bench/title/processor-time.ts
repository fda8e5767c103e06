/*
 * Reads from /proc how much processor time a process and its descendants spend over a stretch of
 * time. One snapshot is taken before a promise is awaited and one after, and the two are
 * subtracted by pid; for a fixed duration, the promise is a timer. Times come in ticks, so results
 * move in steps of 10 ms.
 */
import { readdirSync, readFileSync } from "node:fs"
import { setTimeout as wait } from "node:timers/promises"

const TICKS_PER_SECOND = 100

interface Process {
  readonly command: string
  readonly parent: number
  readonly milliseconds: number
}

const processes = (): ReadonlyMap<number, Process> =>
  new Map(
    readdirSync("/proc")
      .filter((name) => /^\d+$/.test(name))
      .flatMap((pid) => {
        // A process may end between the listing and the reading; it is then left out.
        try {
          // The name in parentheses may itself hold spaces and parentheses, so everything up to
          // the last one goes. Then index 1 is the parent, 11 the user time and 12 the system
          // time.
          const fields = readFileSync(`/proc/${pid}/stat`, "utf8")
            .replace(/^.*\) /, "")
            .split(" ")
            .map(Number)
          const ticks = fields[11]! + fields[12]!
          const command = readFileSync(`/proc/${pid}/cmdline`, "utf8")
          return [
            [Number(pid), { command, parent: fields[1]!, milliseconds: (ticks * 1000) / TICKS_PER_SECOND }] as const,
          ]
        } catch {
          return []
        }
      }),
  )

const processesOf = (root: number): ReadonlyMap<number, Process> => {
  const all = processes()
  const belongs = (pid: number): boolean => pid === root || (all.has(pid) && belongs(all.get(pid)!.parent))
  return new Map([...all].filter(([pid]) => belongs(pid)))
}

export interface Spent {
  readonly pid: number
  readonly command: string
  readonly milliseconds: number
}

/** The processor time that a process and all below it spend until something is done. */
export const spentUntil = async (root: number, done: Promise<unknown>): Promise<ReadonlyArray<Spent>> => {
  const before = processesOf(root)
  await done
  // A process that began in between counts from zero; one that has ended is missing, along with
  // its time.
  return [...processesOf(root)].map(([pid, { command, milliseconds }]) => ({
    pid,
    command,
    milliseconds: milliseconds - (before.get(pid)?.milliseconds ?? 0),
  }))
}

/** The same within a while. */
export const spentIn = (root: number, milliseconds: number) => spentUntil(root, wait(milliseconds))

export const total = (spent: ReadonlyArray<Spent>): number => spent.reduce((sum, one) => sum + one.milliseconds, 0)
