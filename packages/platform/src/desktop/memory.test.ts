/*
 * Checks the figures on the running machine and with a real child process, which must be listed
 * while the ancestors of this process must not.
 */
import { spawn } from "node:child_process"
import { once } from "node:events"
import { expect, test } from "vitest"
import { applicationMemory, systemMemory } from "./memory.ts"

test("memory is told for the machine, and for the processes that came from this one", async () => {
  const { total, available = 0 } = systemMemory()
  expect(available).toBeGreaterThan(0)
  expect(available).toBeLessThanOrEqual(total)

  // The child prints when it is running and then stays alive, so its memory can be read after the
  // first output.
  const child = spawn(process.execPath, ["-e", "console.log(1); setTimeout(() => {}, 60_000)"])
  await once(child.stdout, "data")
  const memory = applicationMemory()
  child.kill()
  expect(memory.get(child.pid ?? 0)).toBeGreaterThan(10 * 1024 ** 2)
  expect([memory.has(process.pid), memory.has(process.ppid), memory.has(1)]).toEqual([true, false, false])
})
