/*
 * Exercises the local desk functions with real files, keys and child processes. Each test gets a
 * fresh temporary folder as the user's home, which is removed afterwards, so `home` has its value
 * only while a test or its hooks run. `put` lays out the files that a function expects to find
 * there. In the update and backup tests a failed effect becomes the word "failed", so it can be
 * compared like any other result.
 */
import { generateKeyPairSync, sign } from "node:crypto"
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { Effect } from "effect"
import { afterEach, beforeEach, expect, test } from "vitest"
import { makeBackups } from "./backups.ts"
import { installApplication } from "./desktop-launcher.ts"
import { discoverProjects } from "./development-servers.ts"
import { makeLocalUpdate } from "./local-update.ts"

let home = ""
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "ferrune-desk-"))
})
afterEach(() => rmSync(home, { recursive: true }))

const put = (path: string, content: string | Uint8Array, mode = 0o644) => {
  const file = join(home, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content, { mode })
  return file
}

test("the development servers of the project are found by what runs", async () => {
  const project = join(home, "project")
  // Fakes one running server: an entry in the project and a process folder laid out as under
  // `/proc`. The padding with "a" makes an entry name of 18 hexadecimal digits, and NUL separates
  // the arguments as in a real `cmdline`.
  const run = (pid: number, args: string, folder = project) => {
    put(`project/.build/dev-${String(pid).padStart(18, "a")}/owner`, `${pid}\n`)
    put(`proc/${pid}/cmdline`, args.replaceAll(" ", "\0"))
    symlinkSync(folder, join(home, "proc", String(pid), "cwd"))
  }
  run(1, "node /x/server/quarn/dev.ts preview")
  run(2, "node /x/server/quarn/dev.ts wasm --port 4000")
  run(3, "node /x/server/quarn/dev.ts wasm --port 4000")
  // Process 4 runs in another folder, 5 has neither `preview` nor `wasm` as an argument, and the
  // port of 6 is below 1024, so none of the three is listed.
  run(4, "node /x/server/quarn/dev.ts preview --port 4001", home)
  run(5, "node /x/server/quarn/dev.ts build --port 4002")
  run(6, "node /x/server/quarn/dev.ts preview --port 80")
  // This owner has no process folder, as after a server has ended. Its lookup fails alone and
  // doesn't spoil the others.
  put(`project/.build/dev-${"b".repeat(18)}/owner`, "999")
  // Process 1 names no port and counts as 18771, while 2 and 3 share 4000, which appears once.
  expect((await discoverProjects(project, join(home, "proc"))).toSorted()).toEqual(["18771", "4000"])
  expect(await discoverProjects(join(home, "none"))).toEqual([])
})

const BUILD = "20260101000000"
const NEWER = "20260201000000"

test("a newer build is told of when its feed is signed", async () => {
  const { publicKey, privateKey } = generateKeyPairSync("ed25519")
  const opt = ".local/opt/ferrune-browser-preview"
  const look = (program = `${home}/${opt}/builds/${BUILD}/browser`) =>
    Effect.runPromise(Effect.catch(makeLocalUpdate(home, program), () => Effect.succeed("failed")))
  // Publishes the line for `build` with a signature over the line for `signed`; two different
  // numbers thus give a signature that doesn't fit. Ed25519 does its own hashing, hence the null
  // algorithm.
  const offer = (build: string, signed = build) => {
    const line = (it: string) => Buffer.from(`ferrune-linux-x64 ${it} ${"0".repeat(64)}\n`)
    put("feed/latest", line(build))
    put("feed/latest.sig", sign(null, line(signed), privateKey))
  }
  put(`${opt}/launcher`, `#!/bin/sh\npin='${publicKey.export({ format: "der", type: "spki" }).toString("base64")}'\n`)
  put(`${opt}/feed`, `${home}/feed\n`)
  offer(NEWER)
  expect(await look()).toBe(NEWER)
  expect(await look("/usr/bin/browser")).toBe("")
  offer(BUILD)
  expect(await look()).toBe("")
  offer(NEWER, BUILD)
  expect(await look()).toBe("failed")
  // A relative feed path means no update rather than a failure, and no feed is read.
  put(`${opt}/feed`, "feed")
  expect(await look()).toBe("")
})

test("an installation that downloads its updates does so once for all who ask", async () => {
  const opt = ".local/opt/ferrune-browser-user-beta"
  // The text `--download-update` in the launcher makes the lookup run it instead of reading a
  // feed. The sleep keeps the first run going while the second caller joins it, so `runs` gets a
  // single line.
  const script = `#!/bin/sh\n[ "$1" = --download-update ] && echo x >> "${home}/runs" && sleep 0.1 && echo ${NEWER}\n`
  put(`${opt}/launcher`, script, 0o755)
  const look = makeLocalUpdate(home, `${home}/${opt}/builds/${BUILD}/browser`)
  expect(await Effect.runPromise(Effect.all([look, look], { concurrency: 2 }))).toEqual([NEWER, NEWER])
  expect(readFileSync(join(home, "runs"), "utf8")).toBe("x\n")
})

test("a launcher is written once, and never over one that the user changed", async () => {
  const opt = ".local/opt/ferrune-browser-preview"
  const install = (id: string, folder = home, platform: NodeJS.Platform = "linux") =>
    installApplication(id, folder, "/usr/bin/node", platform)
  await expect(install("quarn-manage")).rejects.toThrow("ENOENT")
  put(`${opt}/launcher`, "", 0o755)
  const icon = put(`${opt}/current/apps/ui/dist/ferrune/quarn/manage.png`, "")
  expect(await install("quarn-manage")).toBe("Installé dans Applications · Gestion · hors ligne (démo)")
  expect(await install("quarn-manage")).toBe("Déjà installé · Gestion · hors ligne (démo)")
  const file = join(home, ".local/share/applications/ferrune-site-quarn-manage.desktop")
  const text = readFileSync(file, "utf8")
  expect(text.split("\n").slice(4, 6)).toEqual([
    `Exec="${home}/${opt}/launcher" --ozone-platform=x11 "--ferrune-pilot=manage"`,
    `Icon=${icon}`,
  ])
  // Different content under the same name is refused and kept, whereas the unchanged launcher
  // above was reported as already installed.
  writeFileSync(file, "mine")
  await expect(install("quarn-manage")).rejects.toThrow("EEXIST")
  expect(readFileSync(file, "utf8")).toBe("mine")
  // Refused in turn: an unknown id, a home folder with a double quote in its path, and a platform
  // other than Linux.
  for (const [id, folder, platform] of [
    ["other"],
    ["quarn-tools", '/home/"x'],
    ["quarn-tools", home, "darwin"],
  ] as const) {
    await expect(install(id, folder, platform)).rejects.toThrow("Unsupported catalogue entry")
  }
})

test("a backup goes into a new file of the user's own, and comes back", async () => {
  let chosen: string | undefined = join(home, "copy.json")
  const { backup, restore } = makeBackups({
    now: () => 7,
    chooseNewFile: () => Effect.sync(() => chosen),
    written: () => {},
    pickFile: () => Effect.sync(() => chosen),
  })
  const outcome = <Value>(task: Effect.Effect<Value, unknown>) =>
    Effect.runPromise(Effect.catch(task, () => Effect.succeed("failed")))
  // These 16,000 characters take 32,000 bytes in UTF-8. They pass, and a single full stop more
  // fails both the restore and the backup below.
  const longest = "é".repeat(16_000)
  // The second backup meets the file of the first and fails; the restore below shows that the
  // first content survived.
  expect([await outcome(backup(longest)), await outcome(backup("{}"))]).toEqual([true, "failed"])
  expect(statSync(chosen).mode & 0o777).toBe(0o600)
  expect(await outcome(restore)).toBe(longest)
  writeFileSync(chosen, `${longest}.`)
  expect(await outcome(restore)).toBe("failed")
  chosen = home
  expect(await outcome(restore)).toBe("failed")
  // A cancelled dialog is no failure: the backup answers false and the restore an empty text.
  chosen = undefined
  expect([await outcome(backup("{}")), await outcome(restore)]).toEqual([false, ""])
  chosen = join(home, "long.json")
  expect(await outcome(backup(`${longest}.`))).toBe("failed")
  // The backup that was too long left no `long.json` behind, not even an empty one.
  expect(readdirSync(home)).toEqual(["copy.json"])
})
