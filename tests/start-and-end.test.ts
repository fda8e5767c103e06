/*
 * Starts the browser as a process of its own and checks how it begins and ends: with an unwritable
 * folder, a Chromium that fails, hangs or is frozen, a second start on the same profile, and a
 * user who objects. `startOnce` serves starts that end by themselves, while `DrivenBrowser` keeps
 * one running that the tests send messages to and read state from. Shell scripts stand in for
 * Chromium where it has to misbehave. The site and the folder are shared, and profiles lie in or
 * below that folder, so each browser has to be gone before `afterAll` removes it.
 */
import { execFileSync, spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync, readFileSync, statSync, utimesSync, writeFileSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { text } from "node:stream/consumers"
import { setTimeout as wait } from "node:timers/promises"
import { afterAll, expect, test, vi } from "vitest"
import { createCertificate } from "../packages/platform/src/chromium/serving/certificate.ts"
import { findChromium } from "../packages/platform/src/chromium/starting/find.ts"
import { chromiumOf, DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { startServer } from "./misbehaving-server.ts"
import { eventually, PATIENCE } from "./patience.ts"
import { questionsOf } from "./questions.ts"
import { userOf } from "./user.ts"

const MAIN = join(import.meta.dirname, "..", "apps", "shell", "src", "main.ts")
const START = join(import.meta.dirname, "..", "scripts", "start.mjs")

const folder = freshFolder()
const site = await startSite()
afterAll(() => {
  site.close()
  folder.remove()
})

/** A start that is expected to end by itself. */
const startOnce = async (profile: string, ...args: ReadonlyArray<string>) => {
  // Leaves `process.env` itself alone. What a test stubs with `vi.stubEnv` is copied here at the
  // call, so it may be undone as soon as the promise settles.
  const { DISPLAY: _, WAYLAND_DISPLAY: __, ...environment } = process.env
  const child = spawn(process.execPath, [MAIN, ...args], {
    stdio: ["ignore", "ignore", "pipe"],
    env: { ...environment, VESK_PROFILE_DIR: profile },
  })
  // Reads the output while waiting for the exit: a full pipe could block the child, and an exit
  // before the listener is there would be missed.
  const [said, [status]] = await Promise.all([text(child.stderr), once(child, "exit")])
  return { said, status }
}

/** A process that its parent hasn't reaped yet has ended all the same. */
const hasEnded = (pid: number): boolean => {
  try {
    // A state that starts with "Z" is a zombie. For an unknown process `ps` fails, which throws
    // and counts as ended below.
    return execFileSync("ps", ["-o", "stat=", "-p", String(pid)], { encoding: "utf8" }).startsWith("Z")
  } catch {
    return true
  }
}

test("a start whose folder can't be written says so, though there is no place for a log", async () => {
  // A file stands where the profile's parent folder should be, so making the profile fails with
  // ENOTDIR.
  const file = join(folder.path, "no folder")
  writeFileSync(file, "")
  const { said, status } = await startOnce(join(file, "profile"))
  expect(status).toBe(1)
  // The `s` flag lets the dots span lines, since the system's error comes before the message for
  // the user.
  expect(said).toMatch(/ENOTDIR.*Ferrune could not start\nSomething went wrong .* so it has to close\.\n/s)
})

test("a browser whose Chromium never gets ready ends as soon as it is told to, and takes that along", async () => {
  const profile = join(folder.path, "silent")
  const standIn = join(folder.path, "silent-chromium")
  // Tells its parent to end once that has all but a window.
  const script = `until [ -e "${profile}/extensions.json" ]; do sleep 0.1; done; kill $PPID; exec sleep 600`
  // `exec` keeps the shell's process id, so the number written first also names the `sleep`, which
  // would otherwise go on for ten minutes.
  writeFileSync(standIn, `#!/bin/sh\necho $$ > "${standIn}.pid"; ${script}\n`, { mode: 0o700 })
  vi.stubEnv("FERRUNE_CHROMIUM", standIn)
  const { status } = await startOnce(profile).finally(() => vi.unstubAllEnvs())
  expect(status).toBe(0)
  expect(readFileSync(join(profile, "logs", "runs.log"), "utf8")).not.toContain("held")
  await vi.waitUntil(() => hasEnded(Number(readFileSync(`${standIn}.pid`, "utf8"))), PATIENCE)
})

test("the window draws though its interface comes slowly, be it at the second try, and the browser ends with it", async () => {
  const FILES = join(import.meta.dirname, "..", "apps", "ui", "dist")
  let documents = 0
  const server = createServer(async ({ url = "/" }, response) => {
    const isDocument = url === "/index.html"
    // Only documents are counted. The first is answered late, the second never, and from the third
    // on they are late again.
    if (isDocument && ++documents === 2) return
    // Longer than the window's own document leaves between two looks at its frames.
    if (isDocument) await wait(1_500)
    // A file that can't be read gives an empty answer instead of an error.
    response.end(await readFile(join(FILES, url)).catch(() => ""))
  }).listen(0, "127.0.0.1")
  await once(server, "listening")
  vi.stubEnv("VESK_UI_URL", `http://127.0.0.1:${(server.address() as AddressInfo).port}/`)
  const browser = await DrivenBrowser.start(join(folder.path, "slow")).finally(() => vi.unstubAllEnvs())
  try {
    await browser.untilShown("Nouvel onglet")
    // The browser may be gone before it answers, and that isn't a failure here; the wait below
    // decides.
    await browser.send({ _tag: "PressWindowButton", button: "Close" }).catch(() => {})
    await vi.waitUntil(() => hasEnded(browser.processId), PATIENCE)
  } finally {
    await browser.quit()
    // The document that was never answered keeps its connection open, which `close` alone would
    // wait for.
    server.closeAllConnections()
    server.close()
  }
})

test("a key means the window in front, also while that is still empty", async () => {
  const browser = await DrivenBrowser.start(join(folder.path, "front"))
  const { press } = userOf(() => browser)
  try {
    for (const name of ["a", "b"]) {
      await browser.send({ _tag: "OpenTab", input: site.url(name) })
      await browser.until(name, ({ tabs }) => tabs.some(({ title }) => title === `Page ${name}`))
    }
    // Not awaited until the end, so that the key can be pressed as soon as the link's window is
    // listed, perhaps before its page is there.
    const link = startOnce(join(folder.path, "front"), site.url("link"))
    await browser.until("the link's window", ({ razaziVavs }) => razaziVavs.length === 1)
    await press("Ctrl+W")
    const { tabs } = await browser.until("its end", ({ razaziVavs }) => razaziVavs.length === 0)
    // Had the key gone to the window behind, one of the two tabs would be closed.
    expect(tabs).toHaveLength(2)
    await link
  } finally {
    await browser.quit()
  }
})

test("links of the first start and of a second one open, a third leads back to the window, and a frozen Chromium keeps nothing from being saved or ended", async () => {
  // The repeated word makes a link of over 6000 characters, which has to arrive whole enough to
  // open; the titles are therefore compared by their beginning only.
  const browser = await DrivenBrowser.start(folder.path, site.url(`first?${"long".repeat(1500)}`))
  try {
    expect((await startOnce(folder.path, site.url("second"))).status).toBe(0)
    await browser.until("both links", ({ razaziVavs }) =>
      ["Page first", "Page second"].every((title, at) => razaziVavs[at]?.title.startsWith(title)),
    )
    const isMinimized = () => browser.run("parent.matchMedia('(display-state: minimized)').matches")
    await browser.send({ _tag: "PressWindowButton", button: "Minimize" })
    await eventually(isMinimized, true)
    // A start without a link ends with 0 too, and its effect is that the minimized window comes
    // back.
    expect((await startOnce(folder.path)).status).toBe(0)
    await eventually(isMinimized, false)
    await browser.send({ _tag: "OpenTab", input: site.url("kept") })
    await browser.until("the tab", ({ tabs }) => tabs[0]?.title === "Page kept")

    const chromium = chromiumOf(browser)
    // A stopped process answers nothing and doesn't act on SIGTERM until it is continued, so
    // neither saving nor quitting may depend on Chromium's help.
    process.kill(chromium, "SIGSTOP")
    expect(await browser.quit("SIGHUP")).toBe(0)
    expect(readFileSync(join(folder.path, "sidebar.json"), "utf8")).toContain(site.url("kept"))
    // The browser's own exit isn't enough: the frozen process has to be gone as well.
    await vi.waitUntil(() => hasEnded(chromium), PATIENCE)
  } finally {
    await browser.quit()
  }
})

test("a start leaves a running browser the files that it was built as, and tells of the new version", async () => {
  const profile = join(folder.path, "updated")
  // After `su` the folder for what runs can't be used.
  const environment = { DISPLAY: "", WAYLAND_DISPLAY: "", XDG_RUNTIME_DIR: join(folder.path, "none") }
  const start = () =>
    spawn(process.execPath, [START], {
      stdio: ["ignore", "pipe", "inherit"],
      env: { ...process.env, ...environment, VESK_PROFILE_DIR: profile },
    })
  const browser = start()
  // Listens from the start, so that an exit before the `finally` block isn't missed there.
  const ended = once(browser, "exit")
  // Kept to put the source file's times back, as the test changes a file of the working tree.
  const { atime, mtime } = statSync(MAIN)
  try {
    // The log shows that the first start has come as far as running; only then may the source look
    // newer.
    await vi.waitUntil(() => existsSync(join(profile, "logs", "runs.log")), PATIENCE)
    // Makes the source look changed since the build, without changing its content.
    utimesSync(MAIN, atime, new Date())
    const said = await text(start().stdout)
    expect(said).toContain("Quit Ferrune and start it again")
    expect(said).not.toContain("Building")
  } finally {
    utimesSync(MAIN, atime, mtime)
    browser.kill()
    // The process still uses its profile until it exits, and the folder is removed after the
    // tests.
    await ended
  }
})

test("a link to a server whose certificate isn't trusted asks in the window that it opens", async () => {
  const server = await startServer(createCertificate())
  const browser = await DrivenBrowser.start(join(folder.path, "untrusted"), `${server.origin}/`)
  const questions = questionsOf(() => browser, 1)
  try {
    // An expectation that fails inside `waitFor` is tried again, so the question may take its time
    // to appear.
    await vi.waitFor(async () => expect(await questions.isAsked()).toBe(true), PATIENCE)
    await questions.answer("Visit Anyway")
    await browser.until("the page", ({ razaziVavs }) => razaziVavs[0]?.title === "Site")
  } finally {
    await browser.quit()
    server.close()
  }
})

test("a start right after quitting waits for the end, and opens all at Chromium's second try; the browser ends when none is left", async () => {
  const failing = join(folder.path, "failing-once")
  // The first run leaves a ".tried" file and exits with 21; later runs find it and become the real
  // Chromium, with the same arguments.
  const script = `[ -e "${failing}.tried" ] || { touch "${failing}.tried"; exit 21; }; exec "${findChromium()}" "$@"`
  writeFileSync(failing, `#!/bin/sh\n${script}\n`, { mode: 0o700 })
  const profile = join(folder.path, "again")
  const first = await DrivenBrowser.start(profile)
  await first.send({ _tag: "OpenTab", input: site.url("kept") })
  await first.until("the tab", ({ tabs }) => tabs[0]?.title === "Page kept")
  // Not awaited, so that the second start meets a profile whose browser is still ending.
  const quitting = first.quit()
  await wait(100)
  // Set only now, so the first browser ran with the usual Chromium and the failing one is left to
  // the second.
  vi.stubEnv("FERRUNE_CHROMIUM", failing)
  const second = await DrivenBrowser.start(profile, site.url("late")).finally(() => vi.unstubAllEnvs())
  try {
    expect(await quitting).toBe(0)
    await second.until("the link", ({ razaziVavs }) => razaziVavs[0]?.title === "Page late")
    // The saved tab is back, and the link isn't among the tabs, as it has a window of its own.
    expect((await second.state()).tabs.map(({ url }) => url)).toEqual([site.url("kept")])

    // From here on each start of Chromium fails. The file exists already, so it stays executable
    // without a mode.
    writeFileSync(failing, "#!/bin/sh\nexit 21\n")
    // Chromium's death forces a new start, which can't succeed any more, and the browser has to
    // end by itself.
    process.kill(chromiumOf(second), "SIGKILL")
    await vi.waitUntil(() => hasEnded(second.processId), PATIENCE)
    expect(readFileSync(join(profile, "sidebar.json"), "utf8")).toContain(site.url("kept"))
  } finally {
    await second.quit()
  }
})

test("the browser ends only once the user has agreed to lose a download, and to leave each page that objects", async () => {
  const server = await startServer()
  // Downloads go where the desktop says, which is below the home folder.
  vi.stubEnv("HOME", folder.path)
  const browser = await DrivenBrowser.start(join(folder.path, "objecting")).finally(() => vi.unstubAllEnvs())
  const questions = questionsOf(() => browser)
  const user = userOf(() => browser)
  try {
    await browser.send({ _tag: "OpenTab", input: `${server.origin}/slow-file` })
    // The tab that led to the download must be gone, so that the form becomes the first tab below.
    await browser.until("a download", ({ downloads, tabs }) => downloads[0]?.state === "Progressing" && !tabs.length)
    await browser.send({ _tag: "OpenTab", input: site.url("form") })
    const { tabs } = await browser.until("the form", ({ tabs }) => tabs[0]?.title === "Page form 0")
    const id = tabs[0]!.id
    // The final `1` makes the result a plain number instead of the handler.
    await browser.runInPage(id, "onbeforeunload = (event) => event.preventDefault(); 1")
    // Chromium asks before leaving only if the user has interacted with the page, so the typing is
    // needed for the question as well.
    await user.type("Dear")
    // The number in the title follows the length of the field: 0 when empty, 4 after "Dear".
    await browser.until("what was typed", ({ tabs }) => tabs[0]?.title === "Page form 4")

    await user.press("Ctrl+Q")
    expect(await questions.answer("Cancel")).toContain("1 download is in progress")
    await browser.send({ _tag: "PressWindowButton", button: "Close" })
    // Agreeing to lose the download leads on to the page's own question, and staying there calls
    // off the whole quitting.
    expect(await questions.answer("Quit")).toContain("1 download is in progress")
    expect(await questions.answer("Stay")).toContain("Leave this site?")
    // The text is still there, so the page was neither closed nor loaded again.
    expect(await browser.runInPage(id, "field.value")).toBe("Dear")
    await user.press("Ctrl+Q")
    // The download isn't asked about a second time. The browser may end during the press, so an
    // error is turned into text and has to name the same question.
    expect(await questions.press("Leave").catch(String)).toContain("Leave this site?")
    await vi.waitUntil(() => hasEnded(browser.processId), PATIENCE)
    // Leaving the page on quitting doesn't close its tab for good: it is saved for the next start.
    expect(readFileSync(join(browser.folder, "sidebar.json"), "utf8")).toContain(site.url("form"))
  } finally {
    await browser.quit()
    server.close()
  }
})
