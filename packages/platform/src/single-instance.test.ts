/*
 * Runs real starts against one lock folder, with actual sockets and symbolic links. Each test gets
 * a fresh folder, and `launch` makes a request whose single argument tells the starts apart. The
 * starts of the first test share this process, while the second needs a child process, because
 * there an instance has to end. The last two lay out by hand a lock that an earlier process could
 * have left.
 */
import { spawn } from "node:child_process"
import { once } from "node:events"
import { chownSync, existsSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { createServer } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { type Launch, lockInstance } from "./single-instance.ts"

let folder: string
const launch = (text: string): Launch => ({ arguments: [text], folder: "/" })

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "single-instance-"))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

test("of several starts one runs, and it hears of all others", async () => {
  const heard: Array<string> = []
  // `push` gives the new length, so the listener answers true and each launch it hears counts as
  // taken.
  const starts = ["a", "b", "c", "d"].map((name) =>
    lockInstance(folder, launch(name), ({ arguments: [text = ""] }) => heard.push(text) > 0),
  )
  const running = await Promise.all(starts)
  expect(running.filter(Boolean)).toHaveLength(1)
  expect(heard).toHaveLength(3)
  // The index of the one `true` picks the winner's letter: for [false, false, true, false] that is
  // "c", which was never handed over.
  expect(heard).not.toContain("abcd"[running.indexOf(true)])
})

test("a start waits for an instance that is about to end, and then runs by itself", async () => {
  const ended = join(folder, "ended")
  // A timer object is truthy, so its negation makes the child decline the launch, and it exits 200
  // ms later. The interval keeps it alive until then, since the lock's server is unreferenced.
  const script = `
    import { writeFileSync } from "node:fs"
    import { lockInstance } from ${JSON.stringify(join(import.meta.dirname, "single-instance.ts"))}
    const end = () => { writeFileSync(${JSON.stringify(ended)}, ""); process.exit() }
    await lockInstance(${JSON.stringify(folder)}, ${JSON.stringify(launch("first"))}, () => !setTimeout(end, 200))
    setInterval(() => {}, 1000)
    console.log("running")`
  const ending = spawn(process.execPath, ["--input-type=module-typescript", "--eval", script], {
    stdio: ["ignore", "pipe", "inherit"],
  })
  // The child prints only once it holds the lock. Without this wait the later start could get
  // there first.
  await once(ending.stdout, "data")
  expect(await lockInstance(folder, launch("later"), () => true)).toBe(true)
  // The file is written just before the exit, so it shows that the later start did not win early.
  expect(existsSync(ended)).toBe(true)
})

test("a lock that a crash left behind is taken over, and what it kept elsewhere removed", async () => {
  const left = mkdtempSync(join(tmpdir(), "single-instance-"))
  writeFileSync(join(left, "socket"), "")
  symlinkSync(join(left, "socket"), join(folder, "instance"))
  expect(await lockInstance(folder, launch("later"), () => true)).toBe(true)
  expect(existsSync(left)).toBe(false)
})

const isRoot = process.getuid?.() === 0

test.runIf(isRoot)("a start tells nothing to a socket that another user put where ours was", async () => {
  const theirs = mkdtempSync(join(tmpdir(), "single-instance-"))
  const socket = join(theirs, "socket")
  const heard: Array<string> = []
  const server = createServer((start) =>
    start
      .on("error", () => {})
      .on("data", (said) => {
        heard.push(String(said))
        start.end("taken\n")
      }),
  ).listen(socket)
  await once(server, "listening")
  // The folder's owner is what gets compared, with this process's user and the lock's owner. Both
  // are root here, so the launch is never sent.
  for (const path of [theirs, socket]) chownSync(path, 65_534, 65_534)
  symlinkSync(socket, join(folder, "instance"))
  const isRunning = await lockInstance(folder, launch("https://example.com/?key=1"), () => true)
  server.close()
  rmSync(theirs, { recursive: true, force: true })
  expect([isRunning, heard]).toEqual([true, []])
})
