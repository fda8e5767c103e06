import { spawnSync } from "node:child_process"
import { readFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { buildInterface, buildOfflinePages } from "./build.mjs"
import { node, orExplain, root, setUp } from "./setup.mjs"

const chromium = orExplain(setUp)
orExplain(buildInterface)
orExplain(buildOfflinePages)
const env = { ...process.env, FERRUNE_CHROMIUM: chromium }
const run = (program, args) => spawnSync(program, args, { cwd: root, stdio: "inherit", env }).status === 0

const results = join(tmpdir(), `ferrune-tests-${process.pid}.json`)
const vitest = (project) => {
  const args = ["run", "--project", project, "--reporter=default", "--reporter=json", `--outputFile=${results}`]
  const passed = run(node, [join(root, "node_modules", "vitest", "vitest.mjs"), ...args])
  const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(results, "utf8"))
  counts.passed += numPassedTests
  counts.failed += numFailedTests
  return passed
}

const counts = { passed: 0, failed: 0 }
const steps = {
  Types: () => run(node, [join(root, "node_modules", "typescript", "bin", "tsc"), "-p", "."]),
  "Linter and formatting": () =>
    run(node, [join(root, "node_modules", "@biomejs", "biome", "bin", "biome"), "check", "--error-on-warnings", "."]),
  "Unit tests": () => vitest("unit"),
  "Tests in the real browser": () => vitest("browser"),
}

let ok = true
for (const [name, step] of Object.entries(steps)) {
  const start = Date.now()
  const passed = step()
  console.log(`${passed ? "✓" : "✗"} ${name} (${((Date.now() - start) / 1000).toFixed(1)} s)\n`)
  ok &&= passed
}
if (!ok && counts.failed === 0) counts.failed = 1
console.log(`${counts.passed} passed, ${counts.failed} failed`)
process.exit(ok ? 0 : 1)
