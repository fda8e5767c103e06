/*
 * Lets real Node processes compete for one folder, since the lock has to hold between processes.
 * Each child sends over its IPC channel first whether it became the only instance, then the
 * arguments of other starts that it hears.
 */
import { type ChildProcess, spawn } from "node:child_process"
import { once } from "node:events"
import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, expect, test } from "vitest"

// Longer than the path of a socket may be.
const parent = mkdtempSync(join(tmpdir(), "ferrune-instance-"))
/**
 * This name alone has 129 characters: 26 five times, less the trimmed space.
 */
const folder = join(parent, "a folder with a long name ".repeat(5).trim())
const running = new Set<ChildProcess>()

afterEach(() => {
  for (const child of running) child.kill("SIGKILL")
  rmSync(parent, { recursive: true, force: true })
})

/**
 * With `-e` there is no script path in argv, so the module comes at index 1 and the folder at
 * index 2.
 */
const SCRIPT = `
const { becomeOnlyInstance } = await import(process.argv[1])
const [, , folder, ...args] = process.argv
process.on("message", () => {}) // keeps it running
const say = (line) => process.send(line)
say(await becomeOnlyInstance(folder, args, (others) => say(others)))
`

const start = async (...args: ReadonlyArray<string>) => {
  const module = join(import.meta.dirname, "single-instance.ts")
  const child = spawn(process.execPath, ["--input-type=module", "-e", SCRIPT, module, folder, ...args], {
    stdio: ["ignore", "inherit", "inherit", "ipc"],
  })
  running.add(child)
  const heard: Array<unknown> = []
  child.on("message", (line) => heard.push(line))
  // The first message is the answer of becomeOnlyInstance; later ones still gather in `heard`.
  await once(child, "message")
  return { child, heard }
}

test("one process holds the folder and hears the others; the next takes over when it is killed", async () => {
  const starts = await Promise.all([start("a"), start("b"), start("c")])
  const holder = starts.find(({ heard }) => heard[0] === true)
  expect(starts.map(({ heard }) => heard[0]).sort()).toEqual([false, false, true])
  const others = ["a", "b", "c"].filter((_, index) => starts[index] !== holder)
  // The first entry is the answer itself, and the rest are lists of arguments, sorted because the
  // starts race.
  expect(holder?.heard.slice(1).flat().sort()).toEqual(others)

  // SIGKILL gives the holder no chance to clean up, so the next start must cope with the socket
  // file it leaves.
  holder?.child.kill("SIGKILL")
  await once(holder!.child, "exit")
  const next = await start("d")
  expect(next.heard).toEqual([true])
})
