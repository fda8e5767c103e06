/*
 * Drives a headless Chromium against a local server and checks what the download list, the folder
 * on disk and the question to the user say afterwards. `setUp` builds the platform, a session
 * whose handler passes each download on to `downloads.track`, and one page in a shown window, and
 * leaves them in module variables that the tests read. Several tests compare with a length or a
 * count taken at their start, so that earlier entries of the list don't matter. A test acts in the
 * page through its protocol session and then polls, because a download goes on after the click has
 * been answered.
 */
import { mkdtempSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { DownloadHandle, Session, SessionHandlers } from "@ferrune/engine"
import { Extensions, StoreClient } from "@ferrune/extensions"
import {
  Application,
  type Chromium,
  type NativePage,
  Pages,
  runInFrame,
  Sessions,
  startChromium,
  Windows,
} from "@ferrune/platform"
import { Effect, Scope } from "effect"
import { expect, test, vi } from "vitest"
import { createSession } from "../apps/shell/src/engine/chromium/session.ts"
import { openDownloads, type TestDownloads, WORK } from "../apps/shell/src/features/downloads/downloads-fixture.ts"
import { type MisbehavingServer, startServer } from "./misbehaving-server.ts"
import { PATIENCE } from "./patience.ts"
import { share } from "./share.ts"

const FILL = { x: 0, y: 0, width: 800, height: 600 }
const KEEP = 0

const none = { list: () => [] }
/** What extensions would see. */
const EMPTY_PROFILE = {
  tabs: { order: () => [], active: () => null, find: () => undefined, ofPage: () => undefined },
  ...{ groups: none, history: none, closedTabs: none, downloads: none },
  pinned: () => ({ favorites: [], pinned: [] }),
  onChange: () => () => {},
}

/**
 * Holds the browser's profile and the working folders of the session and the extensions, so
 * `tearDown` can remove everything by deleting this one folder.
 */
let folder: string
let server: MisbehavingServer
let chromium: Chromium
let page: NativePage
let downloads: TestDownloads

/**
 * Presses the button without releasing it, so the page counts as touched but gets no click event.
 * The default point lies outside the advert that the last test puts in the top left corner.
 */
const press = (x = 400, y = 400) =>
  page.frame?.session.send("Input.dispatchMouseEvent", { type: "mousePressed", x, y, button: "left" })

/** Follows a link of the page; `href` is an expression. */
const click = async (href: string, name = "") => {
  // The press comes first because an untouched page may save fewer files, as the last test shows.
  await press()
  const link = `{ href: ${href}, download: ${JSON.stringify(name)} }`
  // `href` goes in unquoted, so a path brings its own quotes while a call such as
  // `URL.createObjectURL(...)` runs in the page. `appendChild` returns the link, which is what
  // lets `.click()` follow it directly.
  const expression = `document.body.appendChild(Object.assign(document.createElement("a"), ${link})).click()`
  return page.frame?.session.send("Runtime.evaluate", { expression, userGesture: true })
}

const newest = () => downloads.list()[0]
/**
 * Looks at the first entry of the list alone, so a test has to let one download settle before it
 * starts another.
 */
const expectState = (state: string) => vi.waitFor(() => expect(newest()?.state).toBe(state), PATIENCE)

const setUp = async () => {
  folder = mkdtempSync(join(tmpdir(), "ferrune-downloads-"))
  server = await startServer()
  chromium = await startChromium({ profileFolder: join(folder, "profile"), interfaceFiles: folder, headless: true })
  const windows = new Windows(chromium)
  const pages = new Pages(windows)
  const sessions = new Sessions(windows, pages, join(folder, "arriving"))
  const window = windows.createWindow(FILL)
  window.show()

  // A scope made by hand outlives the `runPromise` below, so what the session acquires stays open
  // for the tests.
  const scope = await Effect.runPromise(Scope.make())
  const handlers: Partial<SessionHandlers> = {
    checkPermission: () => false,
    allowedOrigins: () => [],
    // Reads `downloads` when a download comes, not when the handlers are made: it is assigned
    // further down, once the session exists.
    download: (item: DownloadHandle) => downloads.track(item, WORK, null),
    extensions: { profile: EMPTY_PROFILE } as unknown as SessionHandlers["extensions"],
  }
  const extensions = new Extensions(windows, pages, join(folder, "passing"))
  const store = new StoreClient("", async () => chromium.version)
  const application = new Application({ name: "Test", version: "1", folderName: "test" })
  application.setPath("userData", folder)
  const platform = { application, chromium, windows, pages, sessions, extensions, store }
  const options = { profile: WORK, storage: "Persistent", preinstall: [] } as const
  const session: Session = await Effect.runPromise(
    createSession(platform)(options, handlers as SessionHandlers).pipe(Scope.provide(scope)),
  )
  downloads = await Effect.runPromise(openDownloads(folder, { sessionOf: () => session }))

  page = pages.create(`persist:vesk-${WORK}`)
  page.view.setBounds(FILL)
  window.addView(page.view)
  await page.load(`${server.origin}/`)
}

const tearDown = async () => {
  // Chromium has to stop before its profile is deleted from under it; the retries are for files
  // that the system still holds for a moment.
  await chromium.stop()
  server.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
}
share(setUp, tearDown)

test("files of one name arrive side by side, and can be had again", async () => {
  // The second click waits for the first file to complete, so it finds the name taken and gets the
  // ` (1)`.
  for (const count of [1, 2]) {
    await click("'/file'")
    await vi.waitFor(
      () => expect(downloads.states().filter(([, state]) => state === "Completed")).toHaveLength(count),
      PATIENCE,
    )
  }
  expect(downloads.files()).toEqual(["report (1).txt", "report.txt"])
  expect(readFileSync(join(downloads.folder, "report.txt"), "utf8")).toBe("hello")
  expect(newest()).toMatchObject({ url: `${server.origin}/file`, receivedBytes: 5, totalBytes: 5 })
})

test("a program arrives only once the user keeps it", async () => {
  await click("URL.createObjectURL(new Blob(['exit']))", "setup.sh")
  await vi.waitFor(() => expect(downloads.question()).toContain("Keep “setup.sh”?"), PATIENCE)
  // While the question is open, the file must not be in the folder under its own name.
  expect(downloads.files()).not.toContain("setup.sh")
  downloads.answer(KEEP)
  await expectState("Completed")
  expect(readFileSync(join(downloads.folder, "setup.sh"), "utf8")).toBe("exit")
  expect(newest()?.url).toBe("")
})

test("a server that stops halfway leaves an interrupted download, which can be tried again", async () => {
  await click("'/stops-halfway'")
  await expectState("Interrupted")
  // `Unconfirmed` is how Chromium names a file that is still arriving, so neither a partial nor a
  // temporary file may be left.
  expect(downloads.files().filter((name) => /half|Unconfirmed/.test(name))).toEqual([])
  const { id } = newest()!
  downloads.retry(id)
  // The state is "Interrupted" before the retry as well; the new id is what shows that the second
  // attempt has come and failed.
  await vi.waitFor(() => {
    expect(newest()).toMatchObject({ name: "half.bin", state: "Interrupted" })
    expect(newest()?.id).not.toBe(id)
  }, PATIENCE)
  // The retry replaces the old entry instead of adding one beside it.
  expect(downloads.list().filter(({ url }) => url.endsWith("halfway"))).toHaveLength(1)
  expect(server.requests.filter((request) => request === "GET /stops-halfway").length).toBeGreaterThan(1)
})

test("a cancelled download leaves nothing behind", async () => {
  await click("'/slow-file'")
  await expectState("Progressing")
  downloads.cancel(newest()!.id)
  await expectState("Cancelled")
  expect(downloads.files().filter((name) => /slow|Unconfirmed/.test(name))).toEqual([])
})

test("a page that pours out programs gets three questions, and fifty tries", async () => {
  const { length } = downloads.list()
  await press()
  // Adds a frame every 20 milliseconds, each asking for a program. The expression's value is the
  // timer's number, which is used below to stop it.
  const pour = `setInterval(() => document.body.append(Object.assign(document.createElement("iframe"), { src: "/program" })), 20)`
  const { result } = await page.frame!.session.send("Runtime.evaluate", { expression: pour })
  const asked = () => server.requests.filter((request) => request === "GET /program").length
  // At least 71 requests have reached the server by then, so with a limit of 50 no fewer than 21
  // of them must leave no entry.
  await vi.waitFor(() => expect(asked()).toBeGreaterThan(70), PATIENCE)
  await page.frame?.session.send("Runtime.evaluate", { expression: `clearInterval(${result.value})` })
  await vi.waitFor(() => expect(downloads.arriving()).toBe(3), PATIENCE)
  expect(downloads.list().length - length).toBeLessThanOrEqual(50)
})

test("a click that is over at once saves all that it makes", async () => {
  // A new document drops the frames that the page has gathered and its earlier touch.
  await page.load(`${server.origin}/`)
  const { length } = downloads.list()
  // All five files are made within the one click handler, with no pause between them.
  const make = `onclick = () => {
    for (let nth = 0; nth < 5; nth++)
      Object.assign(document.createElement("a"), { href: URL.createObjectURL(new Blob(["x"])), download: "made.txt" }).click()
  }`
  await runInFrame(page.frames[0]!, make)
  const click = { x: 400, y: 400, button: "left", clickCount: 1 } as const
  // Neither event is awaited, so the release is sent without waiting for the press to be answered.
  for (const type of ["mousePressed", "mouseReleased"] as const)
    void page.frame?.session.send("Input.dispatchMouseEvent", { type, ...click })
  await vi.waitFor(() => expect(downloads.list().length - length).toBe(5), PATIENCE)
})

/**
 * Five links at 0, 100, 200, 300 and 400 milliseconds, so each is followed in a task of its own,
 * after any click is over.
 */
const POUR = `for (let nth = 0; nth < 5; nth++)
  setTimeout(() => document.body.appendChild(Object.assign(document.createElement("a"), { href: "/file", download: "" })).click(), 100 * nth)`

// The columns are the frame that asks for the files, the frame that is pressed, and how many of
// the five are saved. A press counts for the frame it lands in: the advert gains nothing from one
// on the page around it.
test.each([
  ["a page that nobody has touched", "page", undefined, 1],
  ["a page that was clicked", "page", "page", 5],
  ["an advert in a page that was clicked", "advert", "page", 1],
  ["a frame that was clicked itself", "advert", "advert", 5],
])("of five files in a row, %s saves what it may", async (_, from, clicked, saved) => {
  await page.load(`${server.origin}/`)
  // The same server under another host name, which makes the frame one of another site.
  const advert = server.origin.replace("127.0.0.1", "localhost")
  // The frame covers the first 200 pixels each way, so a press at 100, 100 lands in it and one at
  // 400, 400 in the page.
  const style = "position: fixed; left: 0; top: 0; width: 200px; height: 200px"
  const embed = `document.body.append(Object.assign(document.createElement("iframe"), { src: "${advert}/", style: "${style}" }))`
  await runInFrame(page.frames[0]!, embed)
  await vi.waitFor(() => expect(page.frames[1]?.url).toBe(`${advert}/`), PATIENCE)
  const frameOf = (name: string) => page.frames[name === "page" ? 0 : 1]!
  const acted = new Set<unknown>()
  const stop = page.on("message", ({ channel, frame }) => channel === "acted" && acted.add(frame))
  // A frame gets the pointer once it has been drawn.
  const isClicked = async () => {
    // Each poll presses again until the right frame has reported `acted`. Without a frame to
    // click, it is done at once and nothing is pressed.
    if (clicked) await (clicked === "page" ? press() : press(100, 100))
    return !clicked || acted.has(frameOf(clicked))
  }
  await vi.waitUntil(isClicked, PATIENCE)
  stop()
  const asked = () => server.requests.filter((request) => request === "GET /file").length
  // Downloads that are already arriving are counted too, so that the end can demand that none of
  // this test's own is left unfinished.
  const [before, { length }, arriving] = [asked(), downloads.list(), downloads.arriving()]
  await runInFrame(frameOf(from), POUR)
  // The server is asked for all five in each case; the cases differ in what is kept of the
  // answers.
  await vi.waitFor(() => expect(asked() - before).toBe(5), PATIENCE)
  await vi.waitFor(
    () => expect([downloads.list().length - length, downloads.arriving()]).toEqual([saved, arriving]),
    PATIENCE,
  )
})
