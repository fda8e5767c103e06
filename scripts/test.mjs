/*
 * Runs the type check, the linter and both test projects at once, or just the test files named on
 * the command line, and ends with one summary and exit status. Each step resolves to whether it
 * passed and what it printed, while the vitest steps also add to the shared counts and lists.
 * Those are read after all steps have ended.
 */
import { spawn } from "node:child_process"
import { readFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join, relative, resolve } from "node:path"
import { buildInterface, buildOfflinePages } from "./build.mjs"
import { getTools, node, orExplain, root, setUp } from "./setup.mjs"

const chromium = orExplain(setUp)
const missing = getTools()
orExplain(buildInterface)
orExplain(buildOfflinePages)
const env = { ...process.env, FERRUNE_CHROMIUM: chromium }
const counts = { passed: 0, failed: 0 }
const secondTries = []
const leftOut = []

/**
 * Waits for "close" rather than "exit", so that piped output is complete. With "inherit" the child
 * has no streams here, and said stays empty.
 */
const run = (program, args, stdio) =>
  new Promise((ended) => {
    const child = spawn(program, args, { cwd: root, stdio, env })
    const said = []
    for (const stream of [child.stdout, child.stderr]) stream?.on("data", (bytes) => said.push(bytes))
    child.on("close", (status) => ended({ passed: status === 0, said: Buffer.concat(said) }))
  })

/** What runs beside others tells everything at its end. */
const tool = (path, ...args) => run(node, [join(root, "node_modules", ...path.split("/")), ...args], "pipe")

const vitest = async (project, stdio, ...more) => {
  // The process id and project keep the result files of parallel runs apart.
  const results = join(tmpdir(), `ferrune-tests-${process.pid}-${project}.json`)
  const script = join(root, "node_modules", "vitest", "vitest.mjs")
  const reporters = ["--reporter=default", "--reporter=json", `--outputFile=${results}`]
  const done = await run(node, [script, "run", "--project", project, ...reporters, ...more], stdio)
  const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(results, "utf8"))
  counts.passed += numPassedTests
  counts.failed += numFailedTests
  for (const { name, assertionResults } of testResults)
    for (const { status, failureMessages, fullName } of assertionResults) {
      const test = `${relative(root, name)}: ${fullName}`
      // A test that passed but still carries failure messages needed its retry.
      if (status === "passed" && failureMessages.length > 0) secondTries.push(test)
      if (status === "skipped") leftOut.push(test)
    }
  return done
}

/** The files that this run is limited to, which then get a single try. */
const chosen = process.argv.slice(2)
const isInBrowser = (path) => relative(root, resolve(path)).startsWith("tests")

const stepsFor = (paths) => {
  const [inBrowser, plain] = [paths.filter(isInBrowser), paths.filter((path) => !isInBrowser(path))]
  // An empty group gets no step, since vitest without paths would run the whole project.
  return {
    ...(plain.length > 0 && { "Unit tests": () => vitest("unit", "inherit", ...plain) }),
    ...(inBrowser.length > 0 && { "Tests in the real browser": () => vitest("browser", "inherit", ...inBrowser) }),
  }
}

const everything = {
  Types: () => tool("typescript/bin/tsc", "-p", "."),
  "Linter and formatting": () => tool("@biomejs/biome/bin/biome", "check", "--error-on-warnings", "."),
  // They end long before the browsers' tests, and leave those their processors.
  "Unit tests": () => vitest("unit", "pipe", "--maxWorkers=3"),
  // A window whose process died needs a moment.
  "Tests in the real browser": () => vitest("browser", "inherit", "--retry.count=1", "--retry.delay=2000"),
}

const take = async ([name, step]) => {
  const start = Date.now()
  const { passed, said } = await step()
  process.stdout.write(said)
  console.log(`${passed ? "✓" : "✗"} ${name} (${((Date.now() - start) / 1000).toFixed(1)} s)\n`)
  return passed
}

const list = (title, tests) => {
  if (tests.length > 0) console.log(`${title}:\n${tests.map((name) => `  ${name}`).join("\n")}\n`)
}

const steps = chosen.length > 0 ? stepsFor(chosen) : everything
/**
 * The steps start together, and a failed one doesn't cut the others short, because take resolves
 * to false instead of throwing.
 */
const ok = (await Promise.all(Object.entries(steps).map(take))).every(Boolean)
list("Needed a second try", secondTries)
if (process.platform !== "linux") missing.push("Linux")
if (process.getuid?.() !== 0) missing.push("root's rights")
list(missing.length > 0 ? `Left out, as this run lacks ${missing.join(", ")}` : "Left out", leftOut)
// A failed type check counts no test, so without this the summary would say "0 failed" beside exit
// status 1.
if (!ok && counts.failed === 0) counts.failed = 1
console.log(`${counts.passed} passed, ${counts.failed} failed`)
process.exit(ok ? 0 : 1)
