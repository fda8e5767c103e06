/*
 * Checks how the browser becomes the default on Linux, Windows and macOS, whichever system runs
 * the tests. Each test has a temporary home, and `browserOn` makes the browser for a named
 * platform with a fake tool runner. The runner records the calls and, where needed, does on disk
 * what the real tool would do, so that the later question for the default finds it. The last test
 * uses the desktop's real tools where they are installed.
 */
import { execFileSync } from "node:child_process"
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { basename, join } from "node:path"
import { Effect } from "effect"
import { afterEach, beforeEach, expect, it, test } from "vitest"
import { type DefaultBrowserOptions, makeDefaultBrowser } from "./default-browser.ts"
import { desktopEntryOf } from "./desktop-entry.ts"
import { linkScript } from "./mac-application.ts"
import type { RunTool, ToolAnswer } from "./run-tool.ts"
import { isOurChoice, registryFileOf } from "./windows-registry.ts"

let home: string
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "ferrune-default-"))
})
afterEach(() => rmSync(home, { recursive: true }))

/**
 * The path holds a space, a percent sign and quotes, since each of them needs its own treatment in
 * a desktop entry.
 */
const launcher = { command: ["/opt/node", '/opt/100% "main".js'], environment: { PLACE: "/a b" }, icon: "/icon.svg" }

const browserOn = (platform: NodeJS.Platform, run: RunTool, more: Partial<DefaultBrowserOptions> = {}) =>
  makeDefaultBrowser({ platform, environment: {}, home, launcher, openWithSystem: () => {}, run, ...more })

/**
 * Joins the command and its arguments with spaces, both for the record and for the answer, so the
 * tests can compare whole command lines.
 */
const answering =
  (calls: Array<string>, answer: (call: string) => ToolAnswer): RunTool =>
  (...call) =>
    Effect.sync(() => {
      calls.push(call.join(" "))
      return answer(call.join(" "))
    })

const entryNamed = (name: string) => join(home, ".local", "share", "applications", name)

it("becomes the default browser on Linux with an entry of its own, which stays in the menu when another one is chosen", async () => {
  const calls: Array<string> = []
  mkdirSync(join(home, ".config"))
  const choose = (name: string) => {
    // The line under "Added Associations" must be passed over, as it names no default. The
    // semicolon after the name must be cut off before the comparison.
    const list = `[Added Associations]\nx-scheme-handler/https=a\n[Default Applications]\nx-scheme-handler/https=${name};\n`
    writeFileSync(join(home, ".config", "mimeapps.list"), list)
  }
  const run = answering(calls, (call) => {
    // Does the part of `xdg-mime` that matters here: the choice lands in the list which
    // `isDefaultBrowser` reads.
    if (call.includes("x-scheme-handler/https")) choose("vesk.desktop")
    return { output: "", succeeded: true }
  })
  const browser = browserOn("linux", run)
  const entry = entryNamed("vesk.desktop")
  await Effect.runPromise(browser.makeDefaultBrowser)
  // The last call is forked and not awaited. It is in the list by now because the fork starts at
  // once.
  expect(calls).toEqual([
    "xdg-mime default vesk.desktop x-scheme-handler/http",
    "xdg-mime default vesk.desktop x-scheme-handler/https",
    "xdg-settings set default-web-browser vesk.desktop",
  ])
  expect([await Effect.runPromise(browser.isDefaultBrowser), existsSync(entry)]).toEqual([true, true])
  choose("other.desktop")
  expect([await Effect.runPromise(browser.isDefaultBrowser), existsSync(entry)]).toEqual([false, true])
  const packaged = "[Desktop Entry]\nName=Packaged\n"
  // An entry that the browser didn't write now lies at the same path, and it must come through
  // unchanged.
  writeFileSync(entry, packaged)
  await Effect.runPromise(browser.makeDefaultBrowser)
  expect(readFileSync(entry, "utf8")).toBe(packaged)
})

test("a start from a new place leads the entry there, unless the entry opens other data", async () => {
  // Making the browser is enough to stand for a start, because the Linux side renews its entry
  // while it is being built.
  const startAt = (place: string, environment = {}) =>
    browserOn(
      "linux",
      answering([], () => ({ output: "", succeeded: true })),
      {
        launcher: { ...launcher, command: [place], environment },
      },
    )
  const [data, more] = [{ VESK_PROFILE_DIR: "/my data" }, { VESK_PROFILE_DIR: "/my data 2" }]
  // The command is a single word in this test, so the word before `%U` is the place that the entry
  // leads to.
  const leadsTo = () => /^Exec=.* (\S+) %U$/m.exec(readFileSync(entryNamed("vesk.desktop"), "utf8"))?.[1]
  const placesAfter = (...starts: ReadonlyArray<readonly [string, object]>) =>
    starts.map(([place, environment]) => {
      startAt(place, environment)
      return leadsTo()
    })
  await Effect.runPromise(startAt("/old").makeDefaultBrowser)
  // The entry was made without a profile folder. A start with one leaves it at `/old`, and a start
  // without one moves it to `/new`.
  expect(placesAfter(["/try", data], ["/new", {}])).toEqual(["/old", "/new"])
  await Effect.runPromise(startAt("/old", data).makeDefaultBrowser)
  // Now the entry opens `/my data`. Neither a start without a folder nor one with `/my data 2` may
  // move it; the second begins alike, so comparing only the beginning would be fooled.
  expect(placesAfter(["/try", {}], ["/try", more], ["/new", data])).toEqual(["/old", "/old", "/new"])
})

// The editor's entry belongs to another program, so the browser falls back to its own name. A name
// that no folder holds is taken and written. A packaged entry of the browser is used as it is,
// with no copy in the home folder.
it.each([
  ["editor.desktop", "vesk.desktop", true],
  ["own.desktop", "own.desktop", true],
  ["packaged.desktop", "packaged.desktop", false],
])("started under the name %s, it becomes the default browser as %s", async (given, name, isWritten) => {
  const system = join(home, "system")
  mkdirSync(join(system, "applications"), { recursive: true })
  writeFileSync(join(system, "applications", "editor.desktop"), "[Desktop Entry]\nName=Editor\n")
  writeFileSync(join(system, "applications", "packaged.desktop"), "[Desktop Entry]\nName=Ferrune Browser\n")
  const calls: Array<string> = []
  // The first folder doesn't exist, which must not keep the second one from being searched.
  const environment = { CHROME_DESKTOP: given, XDG_DATA_DIRS: `/nowhere:${system}` }
  const run = answering(calls, () => ({ output: "", succeeded: true }))
  await Effect.runPromise(browserOn("linux", run, { environment }).makeDefaultBrowser)
  expect(calls.at(-1)).toBe(`xdg-settings set default-web-browser ${name}`)
  expect(existsSync(entryNamed(name))).toBe(isWritten)
  expect(existsSync(entryNamed("editor.desktop"))).toBe(false)
})

test("the entry starts the browser with what it was started with, whatever signs are in that", () => {
  const line = desktopEntryOf(launcher).match(/^Exec=(.*)$/m)?.[1]
  // A percent sign is doubled because a single one would begin a code such as `%U`. The quotes are
  // escaped once for the quoted argument, and that backslash once more for the entry's text.
  expect(line).toBe(String.raw`env "PLACE=/a b" /opt/node "/opt/100%% \\"main\\".js" %U`)
})

it("registers itself on Windows, and leaves the choice to the system's own page", async () => {
  const [calls, opened]: [Array<string>, Array<string>] = [[], []]
  let imported = ""
  const run = answering(calls, (call) => {
    const file = /^reg import (.+)$/.exec(call)?.[1]
    // The file has to be read during the call, because it is deleted as soon as the import is
    // over.
    if (file !== undefined) imported = readFileSync(file, "utf16le")
    // The type is in small letters and the line ends in the Windows way, and the answer must still
    // be understood.
    return { output: "  ProgId  reg_sz  FerruneBrowserURL\r\n", succeeded: true }
  })
  const browser = browserOn("win32", run, { openWithSystem: (address) => void opened.push(address) })
  await Effect.runPromise(browser.makeDefaultBrowser)
  expect(opened).toEqual(["ms-settings:defaultapps?registeredAppUser=Ferrune%20Browser"])
  expect(imported.startsWith("\uFEFFWindows Registry Editor Version 5.00\r\n\r\n[HKEY_CURRENT_USER\\")).toBe(true)
  // The third word of the call is the file's path. If nothing was called, the root folder is
  // looked up instead, which exists and so fails the test.
  expect(existsSync(calls[0]?.split(" ")[2] ?? "/")).toBe(false)
  expect(await Effect.runPromise(browser.isDefaultBrowser)).toBe(true)
})

test("the registry gets every sign of a path as it is", () => {
  const text = registryFileOf("C:\\Ferrune\\ferrune.exe", ["C:\\app"])
  // The file's text doubles each backslash and escapes each quote, so the stored command has
  // single backslashes and plain quotes again.
  expect(text).toContain(String.raw`@="\"C:\\Ferrune\\ferrune.exe\" \"C:\\app\" -- \"%1\""`)
  expect(text.match(/^\[/gm)).toHaveLength(10)
  expect(isOurChoice("    ProgId    REG_SZ    ChromeHTML\r\n")).toBe(false)
})

it("becomes the default browser on macOS by an application that starts it with the link", async () => {
  const calls: Array<string> = []
  const application = join(home, "Applications", "Ferrune Browser.app")
  const run = answering(calls, (call) => {
    // This creates one folder only, so it throws unless `makeDefaultBrowser` has made the
    // Applications folder first.
    if (call.startsWith("osacompile")) mkdirSync(application)
    return { output: `${application}\n`, succeeded: true }
  })
  const browser = browserOn("darwin", run)
  // The runner would name the application already. The answer is still no, and without a call,
  // because nothing exists at that path yet.
  expect([await Effect.runPromise(browser.isDefaultBrowser), calls]).toEqual([false, []])
  await Effect.runPromise(browser.makeDefaultBrowser)
  // Only the last part of each command is compared, so a tool may be called by its full path.
  expect(calls.map((call) => basename(call.split(" ", 1)[0] ?? ""))).toEqual([
    "osacompile",
    "plutil",
    "plutil",
    "plutil",
    "codesign",
    "lsregister",
    "osascript",
  ])
  expect(await Effect.runPromise(browser.isDefaultBrowser)).toBe(true)
  // The apostrophe is escaped twice. The shell needs `'\''` to put it inside single quotes, and
  // the AppleScript string around it doubles the backslash.
  const start = `do shell script "'env' 'PLACE=/a b' '/opt/node' '/opt/it'\\\\''s.js' " & quoted form of address`
  expect(linkScript({ ...launcher, command: ["/opt/node", "/opt/it's.js"] })).toContain(start)
})

/**
 * Runs while the file loads, because `it.runIf` needs the answer when the test is declared. A
 * missing tool makes the call throw.
 */
const hasTools = (() => {
  try {
    execFileSync("xdg-settings", ["--version"])
    return true
  } catch {
    return false
  }
})()

it.runIf(hasTools)(
  "is believed by the desktop's own tools",
  async () => {
    // The tools get this environment instead of the test's own, so their home, data and config
    // folders all lie in the temporary home and the user's real choice stays as it is.
    const environment = {
      PATH: process.env.PATH,
      HOME: home,
      XDG_DATA_HOME: join(home, "data"),
      XDG_CONFIG_HOME: join(home, "config"),
    }
    mkdirSync(environment.XDG_CONFIG_HOME)
    // A tool that exits with an error makes `execFileSync` throw, which becomes an unsuccessful
    // answer here. The call blocks, so even the forked `xdg-settings` is through before the home
    // folder is removed.
    const run: RunTool = (command, ...args) =>
      Effect.sync(() => {
        try {
          return { output: execFileSync(command, args, { env: environment, encoding: "utf8" }), succeeded: true }
        } catch {
          return { output: "", succeeded: false }
        }
      })
    const browser = browserOn("linux", run, { environment })
    expect(await Effect.runPromise(browser.isDefaultBrowser)).toBe(false)
    await Effect.runPromise(browser.makeDefaultBrowser)
    expect(await Effect.runPromise(browser.isDefaultBrowser)).toBe(true)
    expect(readFileSync(join(environment.XDG_CONFIG_HOME, "mimeapps.list"), "utf8")).toContain(
      "x-scheme-handler/https=vesk.desktop",
    )
  },
  60_000,
)
