/*
 * Measures in bytes what the machine has and has left, and what this process and its descendants
 * hold. Each platform is asked in its own way: through /proc, a system command or Node itself. A
 * figure that isn't found becomes NaN, not zero, and the `>= 0` tests in both exports then leave
 * it out.
 */
import { execFileSync } from "node:child_process"
import { readFileSync } from "node:fs"
import { freemem, totalmem } from "node:os"
import type { SystemMemory } from "@ferrune/engine"
import { processIds, readProcess } from "../processes.ts"

const KIB = 1024

/**
 * Takes the number that follows a name at the start of a line, with or without a colon: `PPid:
 * 42` gives 42.
 */
const numberAfter = (text: string, name: string): number => {
  const [, digits] = new RegExp(`^${name}:?\\s+(\\d+)`, "m").exec(text) ?? []
  return Number(digits ?? Number.NaN)
}

const availableBytes = (): number => {
  switch (process.platform) {
    case "linux":
      return numberAfter(readFileSync("/proc/meminfo", "utf8"), "MemAvailable") * KIB
    case "darwin": {
      const text = execFileSync("vm_stat", { encoding: "utf8" })
      const pages = ["Pages free", "File-backed pages", "Pages purgeable"].map((name) => numberAfter(text, name))
      // The counts are in pages, hence the factor. One missing count or page size turns the whole
      // result into NaN, so no partial sum is told.
      return pages.reduce((sum, count) => sum + count, 0) * Number(/page size of (\d+)/.exec(text)?.[1])
    }
    case "win32":
      return freemem()
    default:
      return Number.NaN
  }
}

export const systemMemory = (): SystemMemory => {
  const total = totalmem()
  try {
    const available = availableBytes()
    // The two numbers can come from different sources, so the smaller one is taken to keep
    // `available` within `total`.
    return available >= 0 ? { total, available: Math.min(total, available) } : { total }
  } catch {
    return { total }
  }
}

interface ProcessMemory {
  readonly id: number
  readonly parent: number
  readonly bytes: number
}

/** One that ended meanwhile has no numbers. */
const processFromStatus = (id: number): ProcessMemory => {
  const status = readProcess(id, "status")
  return { id, parent: numberAfter(status, "PPid"), bytes: numberAfter(status, "VmRSS") * KIB }
}

const allProcesses = (): ReadonlyArray<ProcessMemory> => {
  if (process.platform === "linux") return processIds().map(processFromStatus)
  // The equals signs with nothing after them suppress the header line, so each row is a process.
  const rows = execFileSync("ps", ["-axo", "pid=,ppid=,rss="], { encoding: "utf8" }).trim().split("\n")
  return rows.map((row) => {
    const [id = 0, parent = 0, size = 0] = row.trim().split(/\s+/).map(Number)
    return { id, parent, bytes: size * KIB }
  })
}

/** What this process and all that came from it hold in memory, by process id. */
export const applicationMemory = (): ReadonlyMap<number, number> => {
  const children = Map.groupBy(allProcesses(), ({ parent }) => parent)
  const found = new Map([[process.pid, process.memoryUsage.rss()]])
  // The map grows while it is gone through.
  for (const id of found.keys()) {
    // A process without a figure is left out, and its own children are then not reached either.
    for (const child of children.get(id) ?? []) if (child.bytes >= 0) found.set(child.id, child.bytes)
  }
  return found
}
