import { availableParallelism, loadavg } from "node:os"

/** On a crowded machine a program gets only a share of the processors, and the same work takes as many times longer. */
export const onThisMachine = (milliseconds: number): number => {
  const [load = 0] = loadavg()
  return milliseconds * Math.max(1, load / availableParallelism())
}
