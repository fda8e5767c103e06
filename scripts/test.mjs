import { spawnSync } from "node:child_process"
import { readFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join, relative } from "node:path"
import { buildInterface, buildOfflinePages } from "./build.mjs"
import { node, orExplain, root, setUp } from "./setup.mjs"

const chromium = orExplain(setUp)
orExplain(buildInterface)
orExplain(buildOfflinePages)
const env = { ...process.env, FERRUNE_CHROMIUM: chromium }
const run = (program, args) => spawnSync(program, args, { cwd: root, stdio: "inherit", env }).status === 0

const results = join(tmpdir(), `ferrune-tests-${process.pid}.json`)
const vitest = (project, ...more) => {
  const args = [
    "run",
    "--project",
    project,
    "--reporter=default",
    "--reporter=json",
    `--outputFile=${results}`,
    ...more,
  ]
  const passed = run(node, [join(root, "node_modules", "vitest", "vitest.mjs"), ...args])
  const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(results, "utf8"))
  counts.passed += numPassedTests
  counts.failed += numFailedTests
  for (const { name, assertionResults } of testResults)
    for (const { status, failureMessages, fullName } of assertionResults)
      if (status === "passed" && failureMessages.length > 0) secondTries.push(`${relative(root, name)}: ${fullName}`)
  return passed
}

const counts = { passed: 0, failed: 0 }
const secondTries = []
const steps = {
  Types: () => run(node, [join(root, "node_modules", "typescript", "bin", "tsc"), "-p", "."]),
  "Linter and formatting": () =>
    run(node, [join(root, "node_modules", "@biomejs", "biome", "bin", "biome"), "check", "--error-on-warnings", "."]),
  "Unit tests": () => vitest("unit"),
  // Whoever hunts a race runs the file by itself: there a test gets one try.
  "Tests in the real browser": () => vitest("browser", "--retry=1"),
}

let ok = true
for (const [name, step] of Object.entries(steps)) {
  const start = Date.now()
  const passed = step()
  console.log(`${passed ? "✓" : "✗"} ${name} (${((Date.now() - start) / 1000).toFixed(1)} s)\n`)
  ok &&= passed
}
if (secondTries.length > 0) console.log(`Needed a second try:\n${secondTries.map((name) => `  ${name}`).join("\n")}\n`)
if (!ok && counts.failed === 0) counts.failed = 1
console.log(`${counts.passed} passed, ${counts.failed} failed`)
process.exit(ok ? 0 : 1)
