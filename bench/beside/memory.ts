import { readdirSync, readFileSync } from "node:fs"

/** Empty for a process that ended meanwhile. */
const read = (path: string): string => {
  try {
    return readFileSync(path, "utf8")
  } catch {
    return ""
  }
}

const numberAfter = (text: string, name: string): number =>
  Number(new RegExp(`^${name}:\\s+(\\d+)`, "m").exec(text)?.[1])

/** Megabytes of a process and all that came from it; what several processes share is divided among them. */
export const memoryOf = (root: number): number => {
  const ids = readdirSync("/proc").map(Number).filter(Number.isInteger)
  const children = Map.groupBy(ids, (id) => numberAfter(read(`/proc/${id}/status`), "PPid"))
  const below = (id: number): ReadonlyArray<number> => [id, ...(children.get(id) ?? []).flatMap(below)]
  const sizes = below(root).map((id) => numberAfter(read(`/proc/${id}/smaps_rollup`), "Pss") || 0)
  return sizes.reduce((sum, size) => sum + size, 0) / 1024
}
