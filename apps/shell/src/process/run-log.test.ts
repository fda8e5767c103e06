/*
 * Starts real Node processes that end in different ways, all with one log folder, and compares the
 * lines they leave in it.
 */
import { spawnSync } from "node:child_process"
import { mkdtempSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, expect, test } from "vitest"

const folder = mkdtempSync(join(tmpdir(), "ferrune-runs-"))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/**
 * The small heap lets the endless array run out of memory soon. JSON.stringify makes the paths
 * valid string literals in the script.
 */
const run = (code: string) => {
  const module = JSON.stringify(join(import.meta.dirname, "run-log.ts"))
  const script = `import { keepRunLog, noteRun } from ${module}; keepRunLog(${JSON.stringify(folder)}); ${code}`
  return spawnSync(process.execPath, ["--max-old-space-size=30", "--input-type=module", "--eval", script]).pid
}

test("whatever ends the browser is written down, at the latest by the next start", () => {
  // The first two ends are written by the dying process itself, the last two by the run after it.
  const ends: ReadonlyArray<readonly [code: string, told: ReadonlyArray<string>]> = [
    ["noteRun('got SIGTERM'); process.exit(0)", ["got SIGTERM", "ended with status 0"]],
    ["throw new Error('nobody caught this')", ["failed: Error: nobody caught this", "ended with status 1"]],
    ["process.kill(process.pid, 'SIGKILL')", ["was killed"]],
    ["const all = []; for (;;) all.push(new Array(1000).fill({}))", ["broke down, as fatal-error.json tells"]],
  ]
  const expected = ends.flatMap(([code, told]) => {
    const id = run(code)
    return ["started", ...told].map((text) => `${id} ${text}`)
  })
  // One more start, without which nobody would tell how the last run ended.
  run("")
  const lines = readFileSync(join(folder, "runs.log"), "utf8").split("\n")
  // Takes off the time and drops lines without one, such as those of a stack trace.
  const said = lines.flatMap((line) => /^\d{4}-\S+Z (\d+ .*)/.exec(line)?.[1] ?? [])
  // The extra run's own lines come last and are left out.
  expect(said.slice(0, expected.length)).toEqual(expected)
})
